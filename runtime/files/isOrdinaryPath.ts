/** No disk has longer ones. */
const MAX_NAME_LENGTH = 255
/** Far more than any game has. */
const MAX_DEPTH = 32

/**
 * Whether a path that a stranger has written down is one that somebody could have. Whatever works with paths takes longer the
 * longer and deeper they are, so this is asked first.
 */
export function isOrdinaryPath(path: string): boolean {
  const names = path.split(/[\\/]/, MAX_DEPTH + 1)
  return names.length <= MAX_DEPTH && names.every(({ length }) => length <= MAX_NAME_LENGTH)
}
