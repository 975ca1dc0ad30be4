import { join, relative, sep } from 'node:path'
import { walkFolderSync } from '../../runtime/files/walkFolder.js'

const list = (folder: string, isOnlyFiles: boolean) =>
  [...walkFolderSync(folder)]
    .filter((entry) => !isOnlyFiles || entry.isFile())
    .map((entry) => relative(folder, join(entry.parentPath, entry.name)).replaceAll(sep, '/'))
    .sort()

/** All files below a folder, in order, and with "/" on every system. */
export const listFiles = (folder: string) => list(folder, true)

/** The same with folders and links. */
export const listEntries = (folder: string) => list(folder, false)
