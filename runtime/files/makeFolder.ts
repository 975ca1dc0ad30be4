import { mkdir, readdir } from 'node:fs/promises'
import { dirname } from 'node:path'
import { AnyError } from '#shared/exceptions/AnyError'
import { assertPath, ENOENT_ERROR, exists, isDirectory, isSystemError } from './presence.ts'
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
  try {
    await mkdir(path, { recursive: true })
  } catch (error) {
    if (!isSystemError(error, ENOENT_ERROR)) throw error
    // Node says so on a full disk too. The plain call tells the truth, or works now that there is room again.
    let first = path
    while (dirname(first) !== first && !(await exists(dirname(first)))) first = dirname(first)
    await mkdir(first)
    await mkdir(path, { recursive: true })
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
    super('FolderMissingError', `${folder} is not there. Is its disk connected?`)
  }
}
