import { constants } from 'node:fs'
import { copyFile, mkdir, readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { handleOnlyExists, handleOnlyNotFound } from './presence.ts'

/**
 * Copies a file or a folder with all it holds, and leaves every file that the destination already has.
 * @param filter tells by its path whether a source file or folder is copied
 */
export async function copyPassively(src: string, dest: string, filter: (path: string) => boolean = () => true): Promise<void> {
  const stats = await stat(src).catch(handleOnlyNotFound)
  if (!stats || !filter(src)) return
  if (stats.isDirectory()) {
    await mkdir(dest, { recursive: true })
    const names = await readdir(src)
    await Promise.all(names.map((name) => copyPassively(join(src, name), join(dest, name), filter)))
    return
  }
  await copyFile(src, dest, constants.COPYFILE_EXCL).catch(handleOnlyExists)
}
