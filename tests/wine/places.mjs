// Where the Windows of this clone lies, and what either system calls a file.
import { existsSync, readdirSync } from 'node:fs'
import { join, relative, resolve } from 'node:path'

export const FOLDER = resolve(import.meta.dirname, '../../dist/wine')
/** Wine's word for one Windows, with its disk and its registry. */
export const PREFIX = join(FOLDER, 'prefix')
export const STAND_IN = join(FOLDER, 'standIn.exe')

/** The journeys that run side by side have a second drive each. */
export const SECOND_DRIVES = ['D', 'E', 'F', 'G']

/** The drive Z is all of Linux. */
const getRoot = (letter) => (/z/i.test(letter) ? '/' : join(PREFIX, `drive_${letter.toLowerCase()}`))

export function toWindows(path) {
  const letter = ['C', ...SECOND_DRIVES, 'Z'].find((each) => path.startsWith(getRoot(each)))
  return `${letter}:\\${relative(getRoot(letter), path).replaceAll('/', '\\')}`
}

/** Changes a path, whatever signs are in it. */
export const toLinuxPath = (path) => findInAnyCase(getRoot(path[0]), path.slice(3))

/** Changes a path, or a word that has paths in it, such as `-Dnatives=C:\natives` or a class path. */
export function toLinux(text) {
  const drive = /(?<!\w)([C-GZ]):[\\/]([^;]*)(;?)/gi
  const word = text.replace(drive, (_all, letter, rest, separator) => findInAnyCase(getRoot(letter), rest) + (separator && ':'))
  // Servers name their jars from their own folder, and games whatever has letters in its path that Java could lose.
  return word.endsWith('.jar') || /(^|[:=;])\.\.\\/.test(word) ? word.replaceAll('\\', '/').replaceAll(';', ':') : word
}

/** To Windows, "OptiFine" and "optifine" are one folder. */
function findInAnyCase(root, path) {
  return path.split(/[\\/]/).reduce((folder, name) => {
    if (existsSync(join(folder, name)) || !existsSync(`${folder}/`)) return join(folder, name || '/')
    return join(folder, readdirSync(folder).find((each) => each.toLowerCase() === name.toLowerCase()) ?? name)
  }, root)
}
