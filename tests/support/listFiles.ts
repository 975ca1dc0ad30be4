import { join, relative, sep } from 'node:path'
import { walkFolderSync } from '../../runtime/files/walkFolder.js'

const list = (folder: string, isOnlyFiles: boolean) =>
  [...walkFolderSync(folder)]
    .filter((entry) => !isOnlyFiles || entry.isFile())
    .map((entry) => relative(folder, join(entry.parentPath, entry.name)).replaceAll(sep, '/'))
    .sort()

/** Sorted paths of all files in a folder and its subfolders, with "/" on every system. */
export const listFiles = (folder: string) => list(folder, true)

/** Sorted paths of all files, folders and links in a folder and its subfolders. */
export const listEntries = (folder: string) => list(folder, false)
