import { constants } from 'node:fs'
import { lstat, readdir, realpath } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { copyFile } from '../files/copyFile.ts'
import { isSamePath } from '../files/isSamePath.ts'
import { makeFolder } from '../files/makeFolder.ts'
import { handleOnlyNotFound, isDirectory, isSystemError } from '../files/presence.ts'
import { runWithLimit } from '../files/runWithLimit.ts'
import { keepCopy } from './install/keepCopy.ts'
import { isUnfinishedWorld, SESSION_LOCK } from './saves/SaveFolder.ts'

/** Archives in these folders are large and never changed in place, so two instances can share them. */
const SHARED_FOLDERS = ['mods', 'resourcepacks', 'shaderpacks']

/**
 * Copies the files of an instance, except its record and symbolic links. If the disk is full, rejects after all running copies
 * have ended.
 * @param next called before each file. The copy ends if it rejects
 * @returns paths that could not be copied
 */
export async function copyInstanceFiles(source: string, target: string, next: () => Promise<void>): Promise<string[]> {
  const failures: string[] = []
  /** Error that ends the whole copy. */
  let end: unknown
  const take = async <Result>(path: string, work: () => Promise<Result>) => {
    await next().catch((error) => (end ??= error))
    if (end) return
    try {
      return await work()
    } catch (error) {
      if (isSystemError(error, 'ENOSPC', 'EDQUOT')) end = error
      else failures.push(path)
    }
  }

  const copyFolder = (from: string, to: string, except: string[] = []) =>
    runWithLimit([{ path: from, copy: to, isFolder: true }], ({ path, copy, isFolder }) =>
      take(path, async () => {
        // On disks that support it, the copy shares its disk space with the original until one of them changes.
        if (!isFolder) return copyFile(path, copy, constants.COPYFILE_FICLONE)
        await makeFolder(copy)
        // On Windows, the lock of a world that is being played cannot be read.
        const leftOut = [SESSION_LOCK, ...(path === from ? except : [])]
        const isLeftOut = (name: string) => isUnfinishedWorld(name) || leftOut.some((each) => isSamePath(each, name))
        const entries = (await readdir(path, { withFileTypes: true })).filter(({ name }) => !isLeftOut(name))
        const copied = entries.filter((entry) => entry.isDirectory() || entry.isFile())
        return copied.map((entry) => ({ path: join(path, entry.name), copy: join(copy, entry.name), isFolder: entry.isDirectory() }))
      }),
    )

  await copyFolder(source, target, [...SHARED_FOLDERS, 'instance.json'])
  for (const name of SHARED_FOLDERS) {
    const path = join(source, name)
    await take(path, () => shareFolder(path, join(target, name)))
  }
  if (end) throw end
  return failures

  async function shareFolder(from: string, to: string) {
    const stats = await lstat(from).catch(handleOnlyNotFound)
    // Packs behind a link are not copied, as all instances share them.
    if (!stats || (stats.isSymbolicLink() && basename(from) !== 'mods')) return
    await makeFolder(to)
    // Link one file at a time: a link that waits for many copies would exceed its timeout, and be replaced by a copy.
    for (const name of await readdir(from)) {
      await take(join(from, name), async () => {
        const [path, copy] = [await realpath(join(from, name)), join(to, name)]
        if (await isDirectory(path)) await copyFolder(path, copy)
        else await keepCopy(`${basename(from)}/${name}`, path, copy)
      })
    }
  }
}
