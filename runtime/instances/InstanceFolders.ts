import { randomUUID } from 'node:crypto'
import { watch } from 'node:fs'
import { lstat, mkdir, readdir, rmdir } from 'node:fs/promises'
import { basename, dirname, join, resolve } from 'node:path'
import { toGameFileName } from '#shared/util/fileNames'
import type { PathResolver } from '../core/registry/keys.ts'
import { isSamePath } from '../files/isSamePath.ts'
import { makeFolder, readdirEnsured, requireFolder } from '../files/makeFolder.ts'
import { EEXIST_ERROR, handleOnlyNotFound, isSystemError } from '../files/presence.ts'
import { removeFolder } from '../files/removeFolder.ts'
import { rename } from '../files/rename.js'
import { isInside } from '../files/resolveInside.ts'
import { InstallWorkspace } from './install/InstallWorkspace.ts'

/** Delay before a changed folder is checked, in ms, as programs replace folders in several steps. */
const SETTLED = 1000

/** Prefix of folders that are being copied or deleted. Those that a crash has left are deleted at the next start. */
const UNFINISHED = '.unfinished-'

/** Hidden and system folders are no instances: `instances` may be a link to the root of a disk. */
const OF_SYSTEM = /^(\.|(lost\+found|System Volume Information|\$RECYCLE\.BIN)$)/i

/**
 * The folder with the launcher's own instances. A renamed instance keeps its folder, as the selection, the sidebar, shortcuts and
 * running games identify it by its path.
 */
export class InstanceFolders {
  /** Names of folders that are being deleted. A new instance with such a path would be mistaken for the old one. */
  readonly #leaving = new Set<string>()

  constructor(private readonly getPath: PathResolver) {}

  getPathUnder(...parts: string[]): string {
    return resolve(this.getPath('instances'), ...parts)
  }

  /** Whether a folder is inside the launcher's own one, so that the launcher may delete it. */
  isUnderManaged(path: string): boolean {
    const root = this.getPathUnder()
    return !isSamePath(path, root) && isInside(root, path)
  }

  /** Paths of all folders that may hold an instance. */
  async list(): Promise<string[]> {
    const names = await readdirEnsured(this.getPathUnder())
    return names.filter((name) => !OF_SYSTEM.test(name)).map((name) => this.getPathUnder(name))
  }

  /** Calls `onChange` for each folder that may have appeared or disappeared. Returns a function that ends this. */
  watch(onChange: (path: string) => unknown, onError: (error: Error) => void): () => void {
    const watcher = watch(this.getPathUnder(), { persistent: false }, (event, name) => {
      if (event !== 'rename' || !name || name.startsWith('.')) return
      setTimeout(() => onChange(this.getPathUnder(name)), SETTLED).unref()
    })
    watcher.on('error', onError)
    return () => watcher.close()
  }

  /** Whether a folder exists. Rejects if all instances are missing, as their disk may not be connected. */
  async has(path: string): Promise<boolean> {
    if (await lstat(path).catch(handleOnlyNotFound)) return true
    await requireFolder(this.getPathUnder())
    return false
  }

  /** Paths of folders that a crash has left: unfinished copies and deletions, and workspaces of instances that no longer exist. */
  async listUnfinished(): Promise<string[]> {
    const names = await readdirEnsured(this.getPathUnder())
    const hasInstance = (workspace: string) => names.some((name) => workspace.startsWith(getWorkspacePrefix(name)))
    const isOrphan = (name: string) => /^\..*-install-/.test(name) && !hasInstance(name)
    return names.filter((name) => name.startsWith(UNFINISHED) || isOrphan(name)).map((name) => this.getPathUnder(name))
  }

  /** Deletes empty folders, such as one that a crash during a duplication leaves, as their names would stay taken. */
  async removeEmpty(paths: string[]) {
    // `rmdir` rejects for a folder with content. On Windows it would also delete links, so these are skipped.
    await Promise.allSettled(paths.map(async (path) => (await lstat(path)).isDirectory() && rmdir(path)))
  }

  /**
   * Creates the folder of a new instance under a temporary name, and renames it once it is complete.
   * @param fill writes all files except the instance's record
   * @param finish writes the record
   */
  async createWhole(name: string, fill: (folder: string) => Promise<void>, finish: (folder: string, path: string) => Promise<void>) {
    const folder = this.#getUnfinishedPath()
    try {
      await makeFolder(folder)
      await fill(folder)
      const path = await this.create(name)
      try {
        await finish(folder, path)
        // Not every system can rename a folder to the path of an empty one.
        await rename(folder, path).catch(() => rmdir(path).then(() => rename(folder, path)))
      } catch (error) {
        await rmdir(path).catch(() => {})
        throw error
      }
      return path
    } catch (error) {
      await removeFolder(folder)
      throw error
    }
  }

  /**
   * Deletes an instance's folder and workspaces. After a failure, the remaining files are back at their path.
   * @param onGone called before the files are deleted, once the folder is no longer at its path
   */
  async delete(path: string, onGone: () => void) {
    const [folder, name] = [this.#getUnfinishedPath(), basename(path)]
    this.#leaving.add(name)
    try {
      // Some systems refuse to rename a folder with open files. The deletion then fails before any file is lost.
      await rename(path, folder).catch(handleOnlyNotFound)
      onGone()
      await removeFolder(folder).catch(async (error) => {
        await rename(folder, path)
        throw error
      })
      // A workspace that is in use is deleted at the next start.
      await Promise.allSettled((await listWorkspaces(path)).map(removeFolder))
    } finally {
      this.#leaving.delete(name)
    }
  }

  /** Deletes the workspaces of an instance whose folder stays, except those of interrupted moves, which hold files of the user. */
  async deleteFetched(path: string) {
    const workspaces = (await listWorkspaces(path)).map((folder) => new InstallWorkspace(path, folder, ''))
    await Promise.allSettled(workspaces.map(async (workspace) => (await workspace.isMoving()) || workspace.delete()))
  }

  #getUnfinishedPath = () => this.getPathUnder(UNFINISHED + randomUUID())

  /** Creates a folder for a new instance, with a number if the name is taken. Two simultaneous calls never get the same folder. */
  async create(name: string): Promise<string> {
    await makeFolder(this.getPathUnder())
    const path = this.getPathUnder(toGameFileName(name))
    // Ignore case: the user may move the instances to a disk that does not distinguish it.
    const taken = [...(await readdir(this.getPathUnder())), ...this.#leaving].map((each) => each.toLowerCase())
    for (let number = 0; ; number++) {
      const candidate = number ? `${path}${number}` : path
      if (taken.includes(basename(candidate).toLowerCase())) continue
      try {
        await mkdir(candidate)
        return candidate
      } catch (error) {
        if (!isSystemError(error, EEXIST_ERROR)) throw error
      }
    }
  }
}

/** Prefix of an instance's workspaces: folders beside it in which installs collect new files. */
export const getWorkspacePrefix = (instanceName: string) => `.${instanceName}-install-`

/** Paths of an instance's workspaces, including those that a crash has left. */
export async function listWorkspaces(instancePath: string): Promise<string[]> {
  const [parent, name] = [dirname(instancePath), basename(instancePath)]
  const names = await readdir(parent).catch(() => [])
  const listOf = (instance: string) => names.filter((each) => each.startsWith(getWorkspacePrefix(instance)))
  // The workspaces of an instance called "Pack-install-2" have the same prefix as those of "Pack".
  const others = new Set(names.filter((each) => each.startsWith(`${name}-install-`)).flatMap(listOf))
  return listOf(name)
    .filter((each) => !others.has(each))
    .map((each) => join(parent, each))
}
