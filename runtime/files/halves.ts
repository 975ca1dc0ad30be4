import { randomUUID } from 'node:crypto'
import { lstat } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { handleOnlyNotFound, isDirectory, readdirIfPresent } from './presence.ts'
import { removeFolder } from './removeFolder.ts'
import { walkFolder } from './walkFolder.js'

const HALF = /^(\..{0,40}\.)[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/

/** Some names are as long as disks allow. What is made for a half begins as that does, and is found like it. */
const getStart = (name: string) => HALF.exec(name)?.[1] ?? `.${name.slice(0, 40)}.`

/** Where something is made that is to take the place of a file or folder once it is whole. */
export const getPathBeside = (path: string) => join(dirname(path), getStart(basename(path)) + randomUUID())

/**
 * Deletes what a kill has left of something that was to get this path, or a path in it.
 * @param time since when whoever makes such things may still be at work on them
 */
export async function removeHalves(path: string, time: number): Promise<void> {
  const isHalf = (name: string) => HALF.test(name) && name.startsWith(getStart(basename(path)))
  const halves = (await readdirIfPresent(dirname(path))).filter(isHalf).map((name) => join(dirname(path), name))
  if (await isDirectory(path)) {
    for await (const { name, parentPath } of walkFolder(path)) if (HALF.test(name)) halves.push(join(parentPath, name))
  }
  for (const half of halves) {
    // It may have gone with one that it lay in.
    const stats = await lstat(half).catch(handleOnlyNotFound)
    if (stats && stats.mtimeMs < time) await removeFolder(half)
  }
}
