import { mkdir, readdir } from 'node:fs/promises'
import { dirname } from 'node:path'
import { AnyError } from '#shared/exceptions/AnyError'
import { assertPath, EEXIST_ERROR, ENOENT_ERROR, isDirectory, isSystemError, missing } from './presence.ts'
import { isInside } from './resolveInside.ts'

/** Functions that tell whether the disk of a folder is connected, by the folder's path. */
const guards = new Map<string, () => Promise<boolean>>()

/** Lets `makeFolder` reject while the folder's disk is not connected. New files would otherwise be created in the empty mount point. */
export function guardFolder(folder: string, isThere: () => Promise<boolean>) {
  guards.set(folder, isThere)
}

/** Rejects if a folder is missing that should exist, such as that of an instance. Its disk may not be connected. */
export async function requireFolder(path: string): Promise<void> {
  if (!(await isDirectory(path))) throw new FolderMissingError(path)
}

export async function makeFolder(path: string): Promise<void> {
  for (const [folder, isThere] of guards) {
    if (isInside(folder, path) && !(await isThere())) throw new FolderMissingError(folder)
  }
  await makeWithParents(path)
}

/** Replaces Node's recursive `mkdir`. That reports a full disk as a missing folder, and never ends in places such as "/proc". */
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
    // The path is a link without a target. The system only reports that it exists, and users would delete it.
    throw isSystemError(error, EEXIST_ERROR) && (await missing(path)) ? new FolderMissingError(path) : error
  }
}

/** Returns the names in a folder. Creates the folder if it is missing. */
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
