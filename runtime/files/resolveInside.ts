import { dirname, isAbsolute, relative, resolve, sep } from 'node:path'
import { InternalError } from '#shared/exceptions/AnyError'

/** Such paths lead further in, whatever the root. The game alone has thousands of them. */
const PLAIN_PATH = /^\w[\w.+-]*(?:[\\/]\w[\w.+-]*)*$/

/** Whether a path, taken from `root`, leads to `root` itself or to something in it. */
export function isInside(root: string, path: string): boolean {
  if (PLAIN_PATH.test(path)) return true
  const way = relative(root, resolve(root, path))
  // On Windows, the way to another drive is an absolute path.
  return way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way)
}

/**
 * The absolute form of a path that came from outside (a page, an archive, a downloaded list), taken from `root`.
 * Throws a "PathOutsideError" when it leads out of `root`; `root` itself passes.
 */
export function resolveInside(root: string, path: string): string {
  assertInside(root, path)
  return resolve(root, path)
}

/** Throws a "PathOutsideError" when a path, taken from `root`, leads out of it. */
export function assertInside(root: string, path: string) {
  if (!isInside(root, path)) throw new InternalError('PathOutsideError', `"${path}" lies outside of the folder "${root}"`)
}

/** The path of a file or folder directly in `root`, by its name from outside. */
export function resolveChild(root: string, name: string): string {
  const path = resolve(root, name)
  if (dirname(path) !== resolve(root)) throw new InternalError('PathOutsideError', `"${name}" is no name of a file in "${root}"`)
  return path
}
