import { access, lstat, readdir, stat } from 'node:fs/promises'

export const EEXIST_ERROR = 'EEXIST'
export const ENOENT_ERROR = 'ENOENT'
export const EPERM_ERROR = 'EPERM'

export function isSystemError(error: unknown, ...codes: string[]): error is NodeJS.ErrnoException {
  return error instanceof Error && codes.includes((error as NodeJS.ErrnoException).code ?? '')
}

/** For `catch`: returns undefined if a file does not exist, and rethrows all other errors. */
export function handleOnlyNotFound(error: unknown): undefined {
  if (!isSystemError(error, ENOENT_ERROR)) throw error
}

/** For `catch`: ignores that a file exists already, and rethrows all other errors. */
export function handleOnlyExists(error: unknown): undefined {
  if (!isSystemError(error, EEXIST_ERROR)) throw error
}

export function exists(path: string): Promise<boolean> {
  return access(path).then(
    () => true,
    () => false,
  )
}

export async function missing(path: string): Promise<boolean> {
  return !(await exists(path))
}

/** Whether there is anything at this path, even a link without a target. */
export function isTaken(path: string): Promise<boolean> {
  return lstat(path).then(
    () => true,
    () => false,
  )
}

export function isDirectory(path: string): Promise<boolean> {
  return stat(path).then(
    (stats) => stats.isDirectory(),
    () => false,
  )
}

/** Returns the names of the files and folders in a folder; none if it does not exist. */
export async function readdirIfPresent(path: string): Promise<string[]> {
  assertPath(path)
  return (await readdir(path).catch(handleOnlyNotFound)) ?? []
}

export function assertPath(path: string | undefined) {
  if (path === undefined) throw new TypeError('Path must not be undefined!')
}
