import filenamify from 'filenamify'

/** Disks allow 255. The rest is for the numbers, endings and marks that a name may still get. */
const MAX_BYTES = 200

/**
 * Turns free text into a name that every system accepts for a file or folder.
 * @param replacement stands for the characters that names cannot hold
 */
export function toFileName(text: string, replacement = '!', maxLength = 100): string {
  const name = filenamify(text, { replacement, maxLength })
  const ending = /\.\w{1,9}$/.exec(name)?.[0] ?? ''
  // Most letters outside of English take two or three bytes.
  const letters = [...name.slice(0, name.length - ending.length)]
  while (Buffer.byteLength(letters.join('')) + ending.length > MAX_BYTES) letters.pop()
  return letters.join('') + ending
}
