import filenamify from 'filenamify/browser'

/** Maximum length of a file name, in bytes. File systems allow 255; the rest is reserved for numbers and suffixes added later. */
const MAX_BYTES = 200

/** Names of devices on Windows, which files must not have. They stay reserved with any extension. */
const DEVICE = /^(con|prn|aux|nul|conin\$|conout\$|(?:com|lpt)[\d¹²³]) *(?=\.|$)/i

/** Characters that Windows forbids in names, and a final dot or space, with which only some programs can open a file. */
const UNFIT = /[<>:"|?*\u0000-\u001f]|[. ]$/

export const isNameForWindows = (name: string) => !DEVICE.test(name) && !UNFIT.test(name)

/**
 * Converts a text to a file name that is valid on every system.
 * @param replacement replaces characters that are not allowed
 */
export function toFileName(text: string, replacement = '!', maxLength = 100): string {
  const name = filenamify(text, { replacement, maxLength: Infinity }).replace(DEVICE, `$1${replacement}`)
  const ending = /\.\w{1,9}$/.exec(name)?.[0] ?? ''
  // Removes the remaining half of a character such as an emoji that was cut.
  const letters = [...name.slice(0, name.length - ending.length).slice(0, maxLength - ending.length)].filter((letter) => !/\p{Surrogate}/u.test(letter))
  // The name is also shortened by bytes, as most characters outside ASCII need two or three.
  while (countBytes(letters.join('')) + ending.length > MAX_BYTES) letters.pop()
  return (letters.join('') + ending).replace(/^ +|[. ]+$/g, '') || replacement
}

/** Converts the name of an instance or a world to a file name. */
export function toGameFileName(name: string, replacement = '_'): string {
  // `filenamify` splits letters from their accents. Keyboards and other programs write them as one character.
  const fileName = toFileName(name, replacement).normalize('NFC')
  // Java cannot load jars from a folder whose name ends with "!", as "!/" separates a jar's path from its content in URLs.
  return fileName.replace(/^\.|!+$/g, replacement)
}

const countBytes = (text: string) => new TextEncoder().encode(text).length
