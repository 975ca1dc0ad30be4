import { dirname, isAbsolute, relative, resolve, sep } from 'node:path'
import { InternalError } from '#shared/exceptions/AnyError'

/** Matches relative paths that stay inside any folder. Fast, which matters for the thousands of paths of the game. */
const PLAIN_PATH = /^\w[\w.+-]*(?:[\\/]\w[\w.+-]*)*$/

/** Whether a path, relative to `root`, leads to `root` itself or to something in it. */
export function isInside(root: string, path: string): boolean {
  if (PLAIN_PATH.test(path)) return true
  const way = relative(root, resolve(root, path))
  // On Windows, the relative path to another drive is absolute.
  return way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way)
}

/**
 * Resolves a path from outside (a page, an archive, a downloaded list). Throws a "PathOutsideError" if it leads out of `root`.
 * `root` itself is allowed.
 */
export function resolveInside(root: string, path: string): string {
  assertInside(root, path)
  return resolve(root, path)
}

/** Throws a "PathOutsideError" if a path, relative to `root`, leads out of it. */
export function assertInside(root: string, path: string) {
  if (!isInside(root, path)) throw new InternalError('PathOutsideError', `"${path}" lies outside of the folder "${root}"`)
}

/** Resolves a name from outside to the path of a file or folder directly in `root`. */
export function resolveChild(root: string, name: string): string {
  const path = resolve(root, name)
  if (dirname(path) !== resolve(root)) throw new InternalError('PathOutsideError', `"${name}" is no name of a file in "${root}"`)
  return path
}
