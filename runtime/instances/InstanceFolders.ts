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

/** How long after a change a folder is looked at, in milliseconds. Programs that replace one take several steps. */
const SETTLED = 1000

/** Marks what is being copied or deleted. Nothing else is ever removed without being asked for. */
const UNFINISHED = '.unfinished-'

/** Folders of the system, also those that it keeps at the root of a disk: players link the games to one. */
const OF_SYSTEM = /^(\.|(lost\+found|System Volume Information|\$RECYCLE\.BIN)$)/i

/**
 * The launcher's own folder of instances. A folder in it has the first name of its instance for good: the selection,
 * the side bar, shortcuts and running games know the instance by it.
 */
export class InstanceFolders {
  /** The names of those that are being deleted. A new game under such a path would be taken for the old one. */
  readonly #leaving = new Set<string>()

  constructor(private readonly getPath: PathResolver) {}

  getPathUnder(...parts: string[]): string {
    return resolve(this.getPath('instances'), ...parts)
  }

  /** Whether the folder is one that the launcher made, and may delete. */
  isUnderManaged(path: string): boolean {
    const root = this.getPathUnder()
    return !isSamePath(path, root) && isInside(root, path)
  }

  /** The folders that may hold instances. */
  async list(): Promise<string[]> {
    const names = await readdirEnsured(this.getPathUnder())
    return names.filter((name) => !OF_SYSTEM.test(name)).map((name) => this.getPathUnder(name))
  }

  /** Tells which folders there may have come or gone. Answers with what ends it. */
  watch(onChange: (path: string) => unknown, onError: (error: Error) => void): () => void {
    const watcher = watch(this.getPathUnder(), { persistent: false }, (event, name) => {
      if (event !== 'rename' || !name || name.startsWith('.')) return
      setTimeout(() => onChange(this.getPathUnder(name)), SETTLED).unref()
    })
    watcher.on('error', onError)
    return () => watcher.close()
  }

  /** Whether one of the folders is there. Fails when it may only be its disk that is away. */
  async has(path: string): Promise<boolean> {
    if (await lstat(path).catch(handleOnlyNotFound)) return true
    await requireFolder(this.getPathUnder())
    return false
  }

  /** What was being copied or deleted when the launcher last ended, and what was to be installed into instances that are gone. */
  async listUnfinished(): Promise<string[]> {
    const names = await readdirEnsured(this.getPathUnder())
    const hasInstance = (workspace: string) => names.some((name) => workspace.startsWith(getWorkspacePrefix(name)))
    const isOrphan = (name: string) => /^\..*-install-/.test(name) && !hasInstance(name)
    return names.filter((name) => name.startsWith(UNFINISHED) || isOrphan(name)).map((name) => this.getPathUnder(name))
  }

  /** The end of the program during a duplication leaves one of these, and its name would stay taken. */
  async removeEmpty(paths: string[]) {
    // The system refuses it for all that hold anything. Windows also removes links so, whatever lies behind them.
    await Promise.allSettled(paths.map(async (path) => (await lstat(path)).isDirectory() && rmdir(path)))
  }

  /**
   * Makes a folder for a new instance that appears with all it holds, or not at all.
   * @param fill puts everything there but the record of the instance
   * @param finish adds the record, once the folder's path is known
   */
  async createWhole(name: string, fill: (folder: string) => Promise<void>, finish: (folder: string, path: string) => Promise<void>) {
    const folder = this.#getUnfinishedPath()
    try {
      await makeFolder(folder)
      await fill(folder)
      const path = await this.create(name)
      try {
        await finish(folder, path)
        // Only some systems can put a folder in the place of an empty one.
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
   * Deletes the folder of an instance, and what was to be installed into it. After a failure, what is left of it is where it was.
   * @param onGone is called once nobody finds it any more
   */
  async delete(path: string, onGone: () => void) {
    const [folder, name] = [this.#getUnfinishedPath(), basename(path)]
    this.#leaving.add(name)
    try {
      // Where somebody has a file open in it, some systems refuse this already, and nothing is lost yet.
      await rename(path, folder).catch(handleOnlyNotFound)
      onGone()
      await removeFolder(folder).catch(async (error) => {
        await rename(folder, path)
        throw error
      })
      // One that is in use goes at the next start.
      await Promise.allSettled((await listWorkspaces(path)).map(removeFolder))
    } finally {
      this.#leaving.delete(name)
    }
  }

  /** Deletes what was fetched for an instance whose folder stays. Where files are changing places, some are the player's. */
  async deleteFetched(path: string) {
    const workspaces = (await listWorkspaces(path)).map((folder) => new InstallWorkspace(path, folder, ''))
    await Promise.allSettled(workspaces.map(async (workspace) => (await workspace.isMoving()) || workspace.delete()))
  }

  #getUnfinishedPath = () => this.getPathUnder(UNFINISHED + randomUUID())

  /** Makes a folder for a new instance. Nobody else gets it, also when several ask for the same name at once. */
  async create(name: string): Promise<string> {
    await makeFolder(this.getPathUnder())
    const path = this.getPathUnder(toGameFileName(name))
    // The games may move to a disk to which names in another case are the same.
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

/** How the folders beside an instance begin in which new files for it gather. */
export const getWorkspacePrefix = (instanceName: string) => `.${instanceName}-install-`

/** The folders beside an instance in which new files for it gather, or did before a crash. */
export async function listWorkspaces(instancePath: string): Promise<string[]> {
  const [parent, name] = [dirname(instancePath), basename(instancePath)]
  const names = await readdir(parent).catch(() => [])
  const listOf = (instance: string) => names.filter((each) => each.startsWith(getWorkspacePrefix(instance)))
  // The name of another instance may begin like such a folder's.
  const others = new Set(names.filter((each) => each.startsWith(`${name}-install-`)).flatMap(listOf))
  return listOf(name)
    .filter((each) => !others.has(each))
    .map((each) => join(parent, each))
}
