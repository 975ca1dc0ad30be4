import { resolve } from 'node:path'

/** Ignores the kind of separators and, on Windows and macOS, the case. Does not ask the disk, so links are not followed. */
export function isSamePath(a: string, b: string): boolean {
  return getSpelling(a) === getSpelling(b)
}

/** Returns the same text for all spellings of a path, for finding it among many. */
export function getSpelling(path: string): string {
  if (process.platform === 'win32') return resolve(path).toLowerCase()
  // macOS treats a letter with an accent as the same, whether it consists of one character or two.
  return process.platform === 'darwin' ? resolve(path).normalize().toLowerCase() : resolve(path)
}
