import { isAbsolute, join, relative } from 'node:path'
import { isTaken } from './presence.ts'
import { isInside } from './resolveInside.ts'

let folder = ''
let earlierFolders: string[] = []

/** Sets the path of the folder with all games, and its former paths. */
export function setGameFolders(now: string, earlier: string[]) {
  folder = now
  earlierFolders = earlier
}

/**
 * Converts the stored path of a game's file after the folder with all games has moved. Has to be called for every stored path when
 * it is read. Returns the path as it is if there is no such file among the games.
 */
export async function findMoved(path: string): Promise<string> {
  for (const earlier of earlierFolders) {
    const moved = getMovedPath(path, earlier, folder)
    if (moved && (await isTaken(moved))) return moved
  }
  return path
}

/** The new path of a file after a folder around it has moved; undefined if the file was not in that folder. */
export function getMovedPath(path: string, from: string, to: string): string | undefined {
  return isAbsolute(path) && isInside(from, path) ? join(to, relative(from, path)) : undefined
}
