import { randomUUID } from 'node:crypto'
import { lstat } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { handleOnlyNotFound, isDirectory, readdirIfPresent } from './presence.ts'
import { removeFolder } from './removeFolder.ts'
import { walkFolder } from './walkFolder.js'

const TEMPORARY_NAME = /^(\..{0,40}\.)[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/

/** Returns how the names of a file's temporary files begin. Shortened, because some names are as long as disks allow. */
const getStart = (name: string) => TEMPORARY_NAME.exec(name)?.[1] ?? `.${name.slice(0, 40)}.`

/** Returns a path beside a file or folder at which its new version is created. */
export const getTemporaryPath = (path: string) => join(dirname(path), getStart(basename(path)) + randomUUID())

/**
 * Deletes temporary files that a killed process has left for this path, or for paths in it.
 * @param time in ms since 1970. Files that have changed since may still be in use, and are kept
 */
export async function removeTemporaryFiles(path: string, time: number): Promise<void> {
  const isTemporary = (name: string) => TEMPORARY_NAME.test(name) && name.startsWith(getStart(basename(path)))
  const found = (await readdirIfPresent(dirname(path))).filter(isTemporary).map((name) => join(dirname(path), name))
  if (await isDirectory(path)) {
    for await (const { name, parentPath } of walkFolder(path)) if (TEMPORARY_NAME.test(name)) found.push(join(parentPath, name))
  }
  for (const temporary of found) {
    // The file may have been deleted with a folder around it.
    const stats = await lstat(temporary).catch(handleOnlyNotFound)
    if (stats && stats.mtimeMs < time) await removeFolder(temporary)
  }
}
