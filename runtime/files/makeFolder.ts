import { mkdir, readdir } from 'node:fs/promises'
import { dirname } from 'node:path'
import { AnyError } from '#shared/exceptions/AnyError'
import { assertPath, EEXIST_ERROR, ENOENT_ERROR, isDirectory, isSystemError, missing } from './presence.ts'
import { isInside } from './resolveInside.ts'

/** What tells whether a folder is still there, by the folder. */
const guards = new Map<string, () => Promise<boolean>>()

/** From now on nothing is made in the folder while its disk is away: that would go to the empty place where the disk was. */
export function guardFolder(folder: string, isThere: () => Promise<boolean>) {
  guards.set(folder, isThere)
}

/** Fails when a folder is gone that only its disk can have taken along, such as that of an instance. */
export async function requireFolder(path: string): Promise<void> {
  if (!(await isDirectory(path))) throw new FolderMissingError(path)
}

/** Makes a folder with its parents, if it is not there yet. */
export async function makeFolder(path: string): Promise<void> {
  for (const [folder, isThere] of guards) {
    if (isInside(folder, path) && !(await isThere())) throw new FolderMissingError(folder)
  }
  await makeWithParents(path)
}

/** Node's own way calls a full disk a missing folder, and asks for ever where the system lets nobody make any, as in "/proc". */
async function makeWithParents(path: string): Promise<void> {
  const parent = dirname(path)
  try {
    await makeOne(path)
  } catch (error) {
    if (!isSystemError(error, ENOENT_ERROR) || parent === path) throw error
    await makeWithParents(parent)
    await makeOne(path)
  }
}

async function makeOne(path: string): Promise<void> {
  try {
    await mkdir(path)
  } catch (error) {
    if (await isDirectory(path)) return
    // A link leads to what is gone. Whoever is told of a file in the way would delete it.
    throw isSystemError(error, EEXIST_ERROR) && (await missing(path)) ? new FolderMissingError(path) : error
  }
}

/** The names in a folder, which is made when it is absent. */
export async function readdirEnsured(path: string): Promise<string[]> {
  assertPath(path)
  await makeFolder(path)
  return readdir(path)
}

class FolderMissingError extends AnyError {
  constructor(folder: string) {
    super('FolderMissingError', `${folder} is not there. Is its disk connected?`, {}, { folder })
  }
}
