import { resolve } from 'node:path'

/**
 * Whether two paths are the same, although libraries, other programs and users may write them with other separators and, on
 * Windows and macOS, in another case. Does not ask the disk, so links are not followed.
 */
export function isSamePath(a: string, b: string): boolean {
  return getSpelling(a) === getSpelling(b)
}

/** Returns the same text for all spellings of a path, for finding it among many. */
export function getSpelling(path: string): string {
  if (process.platform === 'win32') return resolve(path).toLowerCase()
  // macOS treats a letter with an accent as the same, whether it consists of one character or two.
  return process.platform === 'darwin' ? resolve(path).normalize().toLowerCase() : resolve(path)
}
