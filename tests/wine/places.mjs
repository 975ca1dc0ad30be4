// Where the Windows of this clone lies, and what either system calls a file.
import { existsSync, readdirSync } from 'node:fs'
import { join, resolve } from 'node:path'

export const FOLDER = resolve(import.meta.dirname, '../../dist/wine')
/** Wine's word for one Windows, with its disk and its registry. */
export const PREFIX = join(FOLDER, 'prefix')
export const STAND_IN = join(FOLDER, 'standIn.exe')

const DISK = join(PREFIX, 'drive_c')

export const toWindows = (path) => (path.startsWith(DISK) ? `C:${path.slice(DISK.length)}` : `Z:${path}`).replaceAll('/', '\\')

/** Changes a path, or a word that has paths in it, such as `-Dnatives=C:\natives` or a class path. */
export function toLinux(text) {
  const drive = /(?<!\w)([CZ]):[\\/]([^;]*)(;?)/gi
  const word = text.replace(drive, (_all, letter, rest, separator) => findInAnyCase(/c/i.test(letter) ? DISK : '/', rest) + (separator && ':'))
  // A server names its jars from its own folder.
  return word.endsWith('.jar') ? word.replaceAll('\\', '/').replaceAll(';', ':') : word
}

/** To Windows, "OptiFine" and "optifine" are one folder. */
function findInAnyCase(root, path) {
  return path.split(/[\\/]/).reduce((folder, name) => {
    if (existsSync(join(folder, name)) || !existsSync(`${folder}/`)) return join(folder, name || '/')
    return join(folder, readdirSync(folder).find((each) => each.toLowerCase() === name.toLowerCase()) ?? name)
  }, root)
}
