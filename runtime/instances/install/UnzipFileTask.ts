import { createWriteStream } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { pipeline } from 'node:stream/promises'
import { openEntryReadStream, readEntry, type Entry, type ZipFile } from '../../files/zip.ts'
import { StagingTask, type StagingJob } from './StagingTask.ts'

const SMALL_FILE = 64 * 1024

export interface UnzipJob extends StagingJob {
  archive: ZipFile
  entry: Entry
}

/** Extracts files from archives. */
export class UnzipFileTask extends StagingTask<UnzipJob> {
  constructor(jobs: UnzipJob[], finished: Set<string>) {
    super('unzip', jobs, finished)
  }

  protected override async write({ archive, entry }: UnzipJob, place: string, signal: AbortSignal, count: (bytes: number) => void) {
    // Modpacks contain thousands of small files, for which creating streams would take most of the time.
    if (entry.uncompressedSize <= SMALL_FILE) return writeFile(place, await readEntry(archive, entry), { signal })
    const content = await openEntryReadStream(archive, entry)
    content.on('data', (chunk: Buffer) => count(chunk.length))
    await pipeline(content, createWriteStream(place), { signal })
  }
}
