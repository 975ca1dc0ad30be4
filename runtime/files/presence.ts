import { access, lstat, readdir, stat } from 'node:fs/promises'

export const EEXIST_ERROR = 'EEXIST'
export const ENOENT_ERROR = 'ENOENT'
export const EPERM_ERROR = 'EPERM'

/** Whether a failure carries one of these codes of the system. */
export function isSystemError(error: unknown, ...codes: string[]): error is NodeJS.ErrnoException {
  return error instanceof Error && codes.includes((error as NodeJS.ErrnoException).code ?? '')
}

/** For `catch`: turns absence into no value and throws every other failure again. */
export function handleOnlyNotFound(error: unknown): undefined {
  if (!isSystemError(error, ENOENT_ERROR)) throw error
}

/** For `catch`: leaves what is there already, and throws every other failure again. */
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

/** Whether anything has this path, also a link that leads nowhere. */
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

/** The names in a folder; none when the folder is absent. */
export async function readdirIfPresent(path: string): Promise<string[]> {
  assertPath(path)
  return (await readdir(path).catch(handleOnlyNotFound)) ?? []
}

export function assertPath(path: string | undefined) {
  if (path === undefined) throw new TypeError('Path must not be undefined!')
}
