import { constants, type Stats } from 'node:fs'
import { chmod, readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { copyFile } from './copyFile.ts'
import { replaceBy } from './links.ts'
import { makeFolder } from './makeFolder.ts'
import { handleOnlyNotFound, isTaken } from './presence.ts'
import { workOff } from './workOff.ts'

/** Tells by its path whether a source file or folder is copied. It can take its time, and end the copy by failing. */
type Filter = (path: string) => boolean | Promise<boolean>

export interface MissingFile {
  path: string
  /** In bytes. */
  size: number
}

/**
 * Copies a file or a folder with all it holds, and leaves every file that the destination already has. Links in the folder
 * are left out: they may lead back into it, or to what the user would not give away.
 */
export function copyPassively(src: string, dest: string, filter?: Filter): Promise<void> {
  // Half a copy would count as the file for good.
  const copy = (from: string, to: string, { mode }: Stats) => replaceBy(to, (beside) => copyWritable(from, beside, mode))
  return findMissing(src, dest, copy, filter, makeFolder)
}

/** The files that this would copy. */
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
  await workOff([[src, dest]], async ([from, to]) => {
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

/** Copies a file and makes the copy writable, as the game has to save into it. The original may be read-only, as on a CD. */
async function copyWritable(src: string, dest: string, mode: number) {
  // Where the disk can do it, the copy takes no room until one of the two changes.
  await copyFile(src, dest, constants.COPYFILE_FICLONE)
  // Some network drives have no such rights, and refuse to set any.
  if (!(mode & constants.S_IWUSR)) await chmod(dest, mode | constants.S_IWUSR).catch(() => {})
}
