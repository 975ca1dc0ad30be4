/** Maximum length of a file's name on any disk, in characters. */
const MAX_NAME_LENGTH = 255
/** Maximum number of folders and files in a path. Those of games have far fewer. */
const MAX_DEPTH = 32

/**
 * Whether a path from an untrusted source has a normal length and depth. Has to be checked first, because all other work with long
 * paths takes long.
 */
export function isOrdinaryPath(path: string): boolean {
  const names = path.split(/[\\/]/, MAX_DEPTH + 1)
  return names.length <= MAX_DEPTH && names.every(({ length }) => length <= MAX_NAME_LENGTH)
}
