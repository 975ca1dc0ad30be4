import { lstat, readdir, rmdir } from 'node:fs/promises'
import { join } from 'node:path'

/** Whether a path is a folder that contains no files except these, at any depth. Links count as files. */
export async function holdsOnly(folder: string, files: ReadonlySet<string>): Promise<boolean> {
  if (!(await lstat(folder).catch(() => undefined))?.isDirectory()) return false
  for (const name of await readdir(folder)) {
    const path = join(folder, name)
    if (!files.has(path) && !(await holdsOnly(path, files))) return false
  }
  return true
}

/** Removes a folder if it contains no files at any depth. Returns whether it did. */
export async function removeIfEmpty(folder: string): Promise<boolean> {
  if (!(await holdsOnly(folder, new Set()))) return false
  for (const name of await readdir(folder)) await removeIfEmpty(join(folder, name))
  await rmdir(folder)
  return true
}
