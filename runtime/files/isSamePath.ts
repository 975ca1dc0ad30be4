import { resolve } from 'node:path'

/**
 * Whether two texts name the same place. Libraries, links, other programs and players write a path with other separators
 * than ours, and on Windows and macOS in another case. The disk is not asked, so links are not followed.
 */
export function isSamePath(a: string, b: string): boolean {
  return getSpelling(a) === getSpelling(b)
}

/** One text for each place, to find it among many. */
export function getSpelling(path: string): string {
  if (process.platform === 'win32') return resolve(path).toLowerCase()
  // To macOS a letter with an accent is the same, whether it is written as one sign or as two.
  return process.platform === 'darwin' ? resolve(path).normalize().toLowerCase() : resolve(path)
}
