/*
 * Merges jars into one: reads the files of all sources into memory, then writes them to the target
 * as a new jar.
 */
import { createWriteStream } from 'node:fs'
import { dirname } from 'node:path'
import type { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { ZipFile } from 'yazl'
import { replaceBy } from '../../../files/links.ts'
import { makeFolder } from '../../../files/makeFolder.ts'
import { open, readEntry, walkEntriesGenerator } from '../../../files/zip.ts'

/** Files of later jars replace those of earlier ones. Signatures are dropped, as they would no longer match. */
export async function mergeJars(sources: (string | Buffer)[], target: string): Promise<void> {
  // Setting a known path again replaces the content but keeps its place in the order.
  const files = new Map<string, Buffer>()
  for (const source of sources) {
    const zip = await open(source)
    try {
      for await (const entry of walkEntriesGenerator(zip)) {
        const { fileName } = entry
        // This drops all of `META-INF`, including the manifest, and entries for folders.
        if (!fileName.startsWith('META-INF') && !fileName.endsWith('/')) files.set(fileName, await readEntry(zip, entry))
      }
    } finally {
      zip.close()
    }
  }
  const merged = new ZipFile()
  for (const [name, content] of files) merged.addBuffer(content, name)
  // Without this call, the output stream would never end, and the pipeline below would wait
  // forever.
  merged.end()
  await makeFolder(dirname(target))
  await replaceBy(target, (beside) => pipeline(merged.outputStream as Readable, createWriteStream(beside)))
}
