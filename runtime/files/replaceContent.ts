import { open, stat } from 'node:fs/promises'
import { handleOnlyNotFound } from './presence.ts'
import { replaceFile } from './replaceFile.ts'

/** Replaces the content of a file that instances may share as hard links. It stays one file for all of them. */
export async function replaceContent(path: string, content: string | Uint8Array): Promise<void> {
  const stats = await stat(path).catch(handleOnlyNotFound)
  if (!stats || stats.nlink === 1) return replaceFile(path, content)
  const file = await open(path, 'r+')
  try {
    // Not emptied first: if the disk is full, nobody's options are lost.
    await file.writeFile(content)
    await file.truncate(Buffer.byteLength(content))
  } finally {
    await file.close()
  }
}
