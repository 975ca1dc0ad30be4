import { constants } from 'node:fs'
import { chmod, readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { copyFile } from './copyFile.ts'
import { replaceBy } from './links.ts'
import { makeFolder } from './makeFolder.ts'
import { handleOnlyNotFound, isTaken } from './presence.ts'
import { workOff } from './workOff.ts'

/**
 * Copies a file or a folder with all it holds, and leaves every file that the destination already has. Links in the folder
 * are left out: they may lead back into it, or to what the user would not give away.
 * @param filter tells by its path whether a source file or folder is copied. It can take its time, and end the copy by failing
 */
export async function copyPassively(src: string, dest: string, filter: (path: string) => boolean | Promise<boolean> = () => true): Promise<void> {
  await workOff([[src, dest]], async ([from, to]) => {
    const stats = await stat(from).catch(handleOnlyNotFound)
    if (!stats || !(await filter(from))) return
    if (stats.isDirectory()) {
      await makeFolder(to)
      const entries = (await readdir(from, { withFileTypes: true })).filter((entry) => entry.isDirectory() || entry.isFile())
      return entries.map(({ name }) => [join(from, name), join(to, name)])
    }
    // Half a copy would count as the file for good.
    if (stats.isFile() && !(await isTaken(to))) await replaceBy(to, (beside) => copyWritable(from, beside, stats.mode))
  })
}

/** What comes from a disc or a backup may only be read there. No game could save into a copy that is the same. */
async function copyWritable(src: string, dest: string, mode: number) {
  await copyFile(src, dest)
  // Some network drives have no such rights, and refuse to set any.
  if (!(mode & constants.S_IWUSR)) await chmod(dest, mode | constants.S_IWUSR).catch(() => {})
}
