import { constants, type Stats } from 'node:fs'
import { chmod, readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { copyFile } from './copyFile.ts'
import { replaceBy } from './links.ts'
import { makeFolder } from './makeFolder.ts'
import { handleOnlyNotFound, isTaken } from './presence.ts'
import { runWithLimit } from './runWithLimit.ts'

/** Whether to copy a file or folder, by its path in the source. An error ends the whole copy. */
type Filter = (path: string) => boolean | Promise<boolean>

export interface MissingFile {
  path: string
  /** Size of the file, in bytes. */
  size: number
}

/**
 * Copies a file, or a folder with its content, but never replaces an existing file. Leaves out links in the folder: they could lead
 * back into it, or to private files.
 */
export function copyPassively(src: string, dest: string, filter?: Filter): Promise<void> {
  // The copy has another name first, because an incomplete one would later count as the existing file.
  const copy = (from: string, to: string, { mode }: Stats) => replaceBy(to, (beside) => copyWritable(from, beside, mode))
  return findMissing(src, dest, copy, filter, makeFolder)
}

/** Returns the files that `copyPassively` would copy. */
export async function listMissing(src: string, dest: string, filter?: Filter): Promise<MissingFile[]> {
  const missing: MissingFile[] = []
  await findMissing(src, dest, async (path, _, { size }) => void missing.push({ path, size }), filter)
  return missing
}

async function findMissing(
  src: string,
  dest: string,
  take: (from: string, to: string, stats: Stats) => Promise<void>,
  filter: Filter = () => true,
  enter?: (folder: string) => Promise<unknown>,
): Promise<void> {
  await runWithLimit([[src, dest]], async ([from, to]) => {
    const stats = await stat(from).catch(handleOnlyNotFound)
    if (!stats || !(await filter(from))) return
    if (stats.isDirectory()) {
      await enter?.(to)
      const entries = (await readdir(from, { withFileTypes: true })).filter((entry) => entry.isDirectory() || entry.isFile())
      return entries.map(({ name }) => [join(from, name), join(to, name)])
    }
    if (stats.isFile() && !(await isTaken(to))) await take(from, to, stats)
  })
}

/** Makes the copy writable for the game. The original may be read-only, as on a CD. */
async function copyWritable(src: string, dest: string, mode: number) {
  // If the disk supports it, the copy needs no space until one of the two files changes.
  await copyFile(src, dest, constants.COPYFILE_FICLONE)
  // Some network drives have no permissions, and refuse to set them.
  if (!(mode & constants.S_IWUSR)) await chmod(dest, mode | constants.S_IWUSR).catch(() => {})
}
