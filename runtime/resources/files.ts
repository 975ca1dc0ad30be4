import { readdir, stat } from 'node:fs/promises'
import { basename, join, relative, resolve, sep } from 'node:path'
import type { ResourceFile } from '#shared/resources/Resource'
import { inSlices } from './inSlices.ts'

/** Path as the index stores it: relative to the game data folder, and with "/" on every system. */
export function getDomainedPath(path: string, root: string): string {
  // Almost all files are in the game data folder, and need no `relative`, which takes many times as long.
  const isInRoot = path.startsWith(root) && path[root.length] === sep
  return (isInRoot ? path.slice(root.length + 1) : relative(root, path)).replaceAll(sep, '/')
}

/** Reverses `getDomainedPath`. On Windows, files on another drive are stored with their absolute path. */
export const resolveDomainedPath = (root: string, domainedPath: string) => resolve(root, domainedPath)

/** Whether a name cannot belong to a mod, a pack or a world: unfinished downloads, backups and system files. */
export const shouldIgnoreFile = (name: string) =>
  // Hidden files can also be the new version of a file while it is being written.
  name.startsWith('.') || ['.pending', '.DS_Store', '.backup', '.gitkeep', '.gitignore', '.rartemp'].some((end) => name.endsWith(end))

/** Returns the properties of a file or folder, or of a link's target; undefined on an error. */
export async function getFile(path: string, fileName = basename(path)): Promise<ResourceFile | undefined> {
  const stats = await stat(path).catch(() => undefined)
  if (!stats) return undefined
  return {
    path,
    fileName,
    size: stats.size,
    mtime: stats.mtimeMs,
    ctime: stats.ctimeMs,
    atime: stats.atimeMs,
    isDirectory: stats.isDirectory(),
    ino: stats.ino,
  }
}

/** Lists everything in a folder that may be a mod, a pack or a world. */
export async function getFiles(folder: string): Promise<ResourceFile[]> {
  const names = (await readdir(folder)).filter(isResourceName)
  // Hundreds of requests to the file system at once would block the windows.
  const files = await inSlices(names, (slice) => Promise.all(slice.map((name) => getFile(join(folder, name), name))), 50)
  return files.filter((file) => file !== undefined)
}

const isResourceName = (name: string) => !shouldIgnoreFile(name) && !name.endsWith('.txt')
