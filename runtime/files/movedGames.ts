import { isAbsolute, join, relative } from 'node:path'
import { isTaken } from './presence.ts'
import { isInside } from './resolveInside.ts'

let folder = ''
let earlierFolders: string[] = []

/** Tells where the games are now, and where they have been. */
export function setGameFolders(now: string, earlier: string[]) {
  folder = now
  earlierFolders = earlier
}

/**
 * Leads a path that was stored earlier to where the games are now. Whoever reads a path that he has kept goes through this.
 * What is not among the games now stays as it is.
 */
export async function findMoved(path: string): Promise<string> {
  for (const earlier of earlierFolders) {
    const moved = getMovedPath(path, earlier, folder)
    if (moved && (await isTaken(moved))) return moved
  }
  return path
}

/** The path that something has after the folder around it has moved; nothing when it was elsewhere. */
export function getMovedPath(path: string, from: string, to: string): string | undefined {
  return isAbsolute(path) && isInside(from, path) ? join(to, relative(from, path)) : undefined
}
