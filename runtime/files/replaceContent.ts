import { open, stat } from 'node:fs/promises'
import { handleOnlyNotFound } from './presence.ts'
import { replaceFile } from './replaceFile.ts'

/** Replaces the content of a file that instances may share by hard links. The links stay. */
export async function replaceContent(path: string, content: string | Uint8Array): Promise<void> {
  const stats = await stat(path).catch(handleOnlyNotFound)
  if (!stats || stats.nlink === 1) return replaceFile(path, content)
  const file = await open(path, 'r+')
  try {
    // The file is not emptied first, because the old content would be lost if the disk is full.
    await file.writeFile(content)
    await file.truncate(Buffer.byteLength(content))
  } finally {
    await file.close()
  }
}
