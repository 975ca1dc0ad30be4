import { constants } from 'node:fs'
import { chmod, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { copyFile } from './copyFile.ts'
import { forEachEntry } from './forEachEntry.ts'
import { replaceBy } from './links.ts'
import { makeFolder } from './makeFolder.ts'
import { handleOnlyNotFound, isTaken } from './presence.ts'

/**
 * Copies a file or a folder with all it holds, and leaves every file that the destination already has. Links in the folder
 * are left out: they may lead back into it, or to what the user would not give away.
 * @param filter tells by its path whether a source file or folder is copied. It can take its time, and end the copy by failing
 */
export async function copyPassively(src: string, dest: string, filter: (path: string) => boolean | Promise<boolean> = () => true): Promise<void> {
  const stats = await stat(src).catch(handleOnlyNotFound)
  if (!stats || !(await filter(src))) return
  if (stats.isDirectory()) {
    await makeFolder(dest)
    await forEachEntry(src, async (entry) => {
      if (entry.isDirectory() || entry.isFile()) await copyPassively(join(src, entry.name), join(dest, entry.name), filter)
    })
    return
  }
  // Half a copy would count as the file for good.
  if (stats.isFile() && !(await isTaken(dest))) await replaceBy(dest, (beside) => copyWritable(src, beside, stats.mode))
}

/** What comes from a disc or a backup may only be read there. No game could save into a copy that is the same. */
async function copyWritable(src: string, dest: string, mode: number) {
  await copyFile(src, dest)
  // Some network drives have no such rights, and refuse to set any.
  if (!(mode & constants.S_IWUSR)) await chmod(dest, mode | constants.S_IWUSR).catch(() => {})
}
