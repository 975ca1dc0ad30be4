/*
 * Tries a plain rename first; only on EXDEV does it have `replaceBy` put a copy in place, and it
 * deletes the source last, so that a copy that fails leaves the source.
 */
import { unlink } from 'node:fs/promises'
import { dirname } from 'node:path'
import { copyFile } from './copyFile.ts'
import { replaceBy } from './links.ts'
import { makeFolder } from './makeFolder.ts'
import { isSystemError } from './presence.ts'
import { rename } from './rename.js'

/** Moves a file, also to another disk. Replaces an existing one. */
export async function moveFile(from: string, to: string): Promise<void> {
  await makeFolder(dirname(to))
  try {
    await rename(from, to)
  } catch (error) {
    if (!isSystemError(error, 'EXDEV')) throw error
    await replaceBy(to, (beside) => copyFile(from, beside))
    await unlink(from)
  }
}
