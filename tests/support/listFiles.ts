import { readdirSync } from 'node:fs'
import { join, relative, sep } from 'node:path'

const list = (folder: string, isOnlyFiles: boolean) =>
  readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => !isOnlyFiles || entry.isFile())
    .map((entry) => relative(folder, join(entry.parentPath, entry.name)).replaceAll(sep, '/'))
    .sort()

/** All files below a folder, in order, and with "/" on every system. */
export const listFiles = (folder: string) => list(folder, true)

/** The same with folders and links. */
export const listEntries = (folder: string) => list(folder, false)
