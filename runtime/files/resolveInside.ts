import { isAbsolute, relative, resolve, sep } from 'node:path'
import { AnyError } from '../errors/AnyError.ts'

/**
 * The absolute form of a path that came from outside (a page, an archive, a downloaded list), taken from `root`.
 * Throws a "PathOutsideError" when it leads out of `root`; `root` itself passes.
 */
export function resolveInside(root: string, path: string): string {
  const target = resolve(root, path)
  const way = relative(resolve(root), target)
  // On Windows, the way to another drive is an absolute path.
  if (way === '..' || way.startsWith(`..${sep}`) || isAbsolute(way)) {
    throw new AnyError('PathOutsideError', `"${path}" lies outside of the folder "${root}"`)
  }
  return target
}
