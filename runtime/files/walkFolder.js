// @ts-check
// Plain JavaScript without other imports than those of Node, because the linter uses this file too.
import { readdirSync } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'

/**
 * Yields everything in a folder and its subfolders, each folder before its content. Links are never followed: they could lead
 * back, or to files that belong to others.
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
 * Like `walkFolder`, but blocks the thread. Only for threads on which nothing else has to run.
 * @param {string} folder
 * @returns {Generator<import('node:fs').Dirent>}
 */
export function* walkFolderSync(folder) {
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    yield entry
    if (entry.isDirectory()) yield* walkFolderSync(join(folder, entry.name))
  }
}
