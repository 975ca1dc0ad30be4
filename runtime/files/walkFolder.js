// @ts-check
// Plain JavaScript that needs nothing but Node: the linter uses it too.
import { readdirSync } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'

/**
 * Gives all that lies in a folder, at any depth, and each folder before what it holds. A link is given as such, and never
 * followed: it may lead to what is somebody else's, or back.
 * @param {string} folder
 * @returns {AsyncGenerator<import('node:fs').Dirent>}
 */
export async function* walkFolder(folder) {
  for (const entry of await readdir(folder, { withFileTypes: true })) {
    yield entry
    if (entry.isDirectory()) yield* walkFolder(join(folder, entry.name))
  }
}

/**
 * As `walkFolder`, for those whom nobody waits for: it blocks the thread.
 * @param {string} folder
 * @returns {Generator<import('node:fs').Dirent>}
 */
export function* walkFolderSync(folder) {
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    yield entry
    if (entry.isDirectory()) yield* walkFolderSync(join(folder, entry.name))
  }
}
