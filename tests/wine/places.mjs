// Folders of this clone's Wine installation, and the conversion of paths between Windows and Linux.
import { existsSync, readdirSync } from 'node:fs'
import { join, relative, resolve } from 'node:path'

export const FOLDER = resolve(import.meta.dirname, '../../dist/wine')
/** Folder of the Wine prefix, which contains the virtual drives and the registry. */
export const PREFIX = join(FOLDER, 'prefix')
export const STAND_IN = join(FOLDER, 'standIn.exe')

/**
 * Letters of the second Windows drives, which hold the games if the user's name is unsuitable for the game. Each journey that
 * runs in parallel has its own.
 */
export const SECOND_DRIVES = ['D', 'E', 'F', 'G']

/** Linux folder of a Windows drive. Drive Z is the root folder of Linux. */
const getRoot = (letter) => (/z/i.test(letter) ? '/' : join(PREFIX, `drive_${letter.toLowerCase()}`))

export function toWindows(path) {
  const letter = ['C', ...SECOND_DRIVES, 'Z'].find((each) => path.startsWith(getRoot(each)))
  return `${letter}:\\${relative(getRoot(letter), path).replaceAll('/', '\\')}`
}

/** Converts a Windows path to a Linux path. It may contain any characters. */
export const toLinuxPath = (path) => findInAnyCase(getRoot(path[0]), path.slice(3))

/** Converts a program's argument that is a Windows path or contains some, such as `-Dnatives=C:\natives` or a class path. */
export function toLinux(text) {
  const drive = /(?<!\w)([C-GZ]):[\\/]([^;]*)(;?)/gi
  const word = text.replace(drive, (_all, letter, rest, separator) => findInAnyCase(getRoot(letter), rest) + (separator && ':'))
  // The paths of a server's jars are relative, and those of a game if Java could not read the full ones.
  return word.endsWith('.jar') || /(^|[:=;])\.\.\\/.test(word) ? word.replaceAll('\\', '/').replaceAll(';', ':') : word
}

/** Finds the Linux path of a Windows path, as Windows ignores case in names. */
function findInAnyCase(root, path) {
  return path.split(/[\\/]/).reduce((folder, name) => {
    if (existsSync(join(folder, name)) || !existsSync(`${folder}/`)) return join(folder, name || '/')
    return join(folder, readdirSync(folder).find((each) => each.toLowerCase() === name.toLowerCase()) ?? name)
  }, root)
}
