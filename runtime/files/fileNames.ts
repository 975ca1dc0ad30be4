import filenamify from 'filenamify'

/**
 * Turns free text into a name that every system accepts for a file or folder.
 * @param replacement stands for the characters that names cannot hold
 */
export function toFileName(text: string, replacement = '!', maxLength = 100): string {
  return filenamify(text, { replacement, maxLength })
}
