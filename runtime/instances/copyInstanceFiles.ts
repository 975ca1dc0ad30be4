import { constants } from 'node:fs'
import { lstat, readdir, realpath } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { copyFile } from '../files/copyFile.ts'
import { forEachEntry } from '../files/forEachEntry.ts'
import { isSamePath } from '../files/isSamePath.ts'
import { makeFolder } from '../files/makeFolder.ts'
import { handleOnlyNotFound, isDirectory, isSystemError } from '../files/presence.ts'
import { keepCopy } from './install/keepCopy.ts'
import { isUnfinishedWorld, SESSION_LOCK } from './saves/SaveFolder.ts'

/** The archives in these are large, and only ever replaced as a whole: two instances can have the same ones. */
const SHARED_FOLDERS = ['mods', 'resourcepacks', 'shaderpacks']

/**
 * Gives a new instance what lies in the folder of another one, but neither its record nor its symbolic links. Fails, once
 * nothing is being copied any more, when there is no room for all of it.
 * @param next is called before each file, and ends the copy by failing
 * @returns the paths that could not be copied
 */
export async function copyInstanceFiles(source: string, target: string, next: () => Promise<void>): Promise<string[]> {
  const failures: string[] = []
  /** Why nothing more is copied. */
  let end: unknown
  const take = async (path: string, work: () => Promise<unknown>) => {
    await next().catch((error) => (end ??= error))
    if (end) return
    try {
      await work()
    } catch (error) {
      if (isSystemError(error, 'ENOSPC', 'EDQUOT')) end = error
      else failures.push(path)
    }
  }

  const copyFolder = (from: string, to: string, except: string[] = []) =>
    take(from, async () => {
      await makeFolder(to)
      // Windows lets nobody read the lock of a world that is being played.
      const isLeftOut = (name: string) => isUnfinishedWorld(name) || [...except, SESSION_LOCK].some((each) => isSamePath(each, name))
      await forEachEntry(from, async (entry) => {
        const [path, copy] = [join(from, entry.name), join(to, entry.name)]
        if (isLeftOut(entry.name)) return
        if (entry.isDirectory()) await copyFolder(path, copy)
        // Where the disk can do it, the copy takes no room until one of the two changes.
        else if (entry.isFile()) await take(path, () => copyFile(path, copy, constants.COPYFILE_FICLONE))
      })
    })

  await copyFolder(source, target, [...SHARED_FOLDERS, 'instance.json'])
  for (const name of SHARED_FOLDERS) {
    const path = join(source, name)
    await take(path, () => shareFolder(path, join(target, name)))
  }
  if (end) throw end
  return failures

  async function shareFolder(from: string, to: string) {
    const stats = await lstat(from).catch(handleOnlyNotFound)
    // Packs behind a link already belong to every instance.
    if (!stats || (stats.isSymbolicLink() && basename(from) !== 'mods')) return
    await makeFolder(to)
    // One after another: a link that waits behind many copies would count as one that the disk cannot make.
    for (const name of await readdir(from)) {
      await take(join(from, name), async () => {
        const [path, copy] = [await realpath(join(from, name)), join(to, name)]
        if (await isDirectory(path)) await copyFolder(path, copy)
        else await keepCopy(`${basename(from)}/${name}`, path, copy)
      })
    }
  }
}
