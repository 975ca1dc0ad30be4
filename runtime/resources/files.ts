import { readdir, stat } from 'node:fs/promises'
import { basename, join, relative, resolve, sep } from 'node:path'
import type { ResourceFile } from '#shared/resources/Resource'
import { inSlices } from './inSlices.ts'

/** How the index names a file: from the game data folder, and with "/" on every system. */
export function getDomainedPath(path: string, root: string): string {
  // Nearly always it lies there. To work out the way in general takes many times as long, which counts for hundreds of files.
  const isInRoot = path.startsWith(root) && path[root.length] === sep
  return (isInRoot ? path.slice(root.length + 1) : relative(root, path)).replaceAll(sep, '/')
}

/** The other way round. On Windows, a file on another drive is named by its whole path. */
export const resolveDomainedPath = (root: string, domainedPath: string) => resolve(root, domainedPath)

/** Whether a name is that of no mod, pack or world: downloads that are not finished, backups and what systems leave behind. */
export const shouldIgnoreFile = (name: string) =>
  // Hidden files are also what a new version of a file is written to, before it takes the old one's place.
  name.startsWith('.') || ['.pending', '.DS_Store', '.backup', '.gitkeep', '.gitignore', '.rartemp'].some((end) => name.endsWith(end))

/** What the file system says of a file or a folder, or of what a link leads to; nothing when that fails. */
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

/** Everything in a folder that could be a mod, a pack or a world. */
export async function getFiles(folder: string): Promise<ResourceFile[]> {
  const names = (await readdir(folder)).filter(isResourceName)
  // To ask about hundreds at once would keep the windows waiting.
  const files = await inSlices(names, (slice) => Promise.all(slice.map((name) => getFile(join(folder, name), name))), 50)
  return files.filter((file) => file !== undefined)
}

/** Whether a folder of resources shows a file of this name. */
const isResourceName = (name: string) => !shouldIgnoreFile(name) && !name.endsWith('.txt')
