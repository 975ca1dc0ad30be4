import { resolve } from 'node:path'

/** Compares two paths, regardless of separators and, on Windows and macOS, of case. Does not follow links. */
export function isSamePath(a: string, b: string): boolean {
  return getSpelling(a) === getSpelling(b)
}

/** Returns the same text for all spellings of a path, for finding it among many. */
export function getSpelling(path: string): string {
  if (process.platform === 'win32') return resolve(path).toLowerCase()
  // macOS treats a letter with an accent as the same, whether it consists of one character or two.
  return process.platform === 'darwin' ? resolve(path).normalize().toLowerCase() : resolve(path)
}
