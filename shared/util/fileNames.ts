import filenamify from 'filenamify/browser'

/** Disks allow 255. The rest is for the numbers, endings and marks that a name may still get. */
const MAX_BYTES = 200

/** To Windows these are devices, whatever follows the first dot. */
const DEVICE = /^(con|prn|aux|nul|conin\$|conout\$|(?:com|lpt)[\d¹²³]) *(?=\.|$)/i

/** What no name may hold on Windows, and how none may end: only some programs could open it. */
const UNFIT = /[<>:"|?*\u0000-\u001f]|[. ]$/

/** Whether Windows can keep a file or folder under this name. */
export const isNameForWindows = (name: string) => !DEVICE.test(name) && !UNFIT.test(name)

/**
 * Turns free text into a name that every system accepts for a file or folder.
 * @param replacement stands for the characters that names cannot hold
 */
export function toFileName(text: string, replacement = '!', maxLength = 100): string {
  const name = filenamify(text, { replacement, maxLength: Infinity }).replace(DEVICE, `$1${replacement}`)
  const ending = /\.\w{1,9}$/.exec(name)?.[0] ?? ''
  // Some signs are made of two characters, and half of one is no text.
  const letters = [...name.slice(0, name.length - ending.length).slice(0, maxLength - ending.length)].filter((letter) => !/\p{Surrogate}/u.test(letter))
  // Most letters outside of English take two or three bytes.
  while (countBytes(letters.join('')) + ending.length > MAX_BYTES) letters.pop()
  return (letters.join('') + ending).replace(/^ +|[. ]+$/g, '') || replacement
}

/** The name of a game on the disk: for its folder, and for what is made of it. */
export function toGameFileName(name: string, replacement = '_'): string {
  // Accents come back as signs of their own, which the player's keyboard and other programs don't write.
  const fileName = toFileName(name, replacement).normalize('NFC')
  // Java finds nothing in the jars below a folder that ends with "!": in its addresses, that is where a jar ends.
  return fileName.replace(/^\.|!+$/g, replacement)
}

const countBytes = (text: string) => new TextEncoder().encode(text).length
