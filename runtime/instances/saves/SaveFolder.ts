import { randomUUID } from 'node:crypto'
import { basename, dirname, join, resolve } from 'node:path'
import { copyPassively } from '../../files/copyPassively.ts'
import { getLinkTarget, linkDirectory } from '../../files/links.ts'
import { makeFolder, requireFolder } from '../../files/makeFolder.ts'
import { move } from '../../files/move.ts'
import { ENOENT_ERROR, isDirectory, isSystemError, isTaken, readdirIfPresent } from '../../files/presence.ts'
import { removeFolder } from '../../files/removeFolder.ts'
import { rename } from '../../files/rename.js'
import { isInside, resolveChild } from '../../files/resolveInside.ts'

/** File that the game locks while it plays a world, and creates if it is missing. */
export const SESSION_LOCK = 'session.lock'

const UNFINISHED = '.unfinished-world.'
export const isUnfinishedWorld = (name: string) => name.startsWith(UNFINISHED)
/** Names of temporary folders that are in use. `clean` must keep them, as several instances can have links to one folder. */
const unfinished = new Set<string>()

/** A folder of worlds: that of one instance, or the one that instances share. */
export class SaveFolder {
  readonly path: string

  constructor(path: string) {
    this.path = resolve(path)
  }

  async list(): Promise<string[]> {
    const names = await readdirIfPresent(this.path)
    const paths = names.filter((name) => !name.startsWith('.')).map((name) => join(this.path, name))
    const isWorld = await Promise.all(paths.map(isDirectory))
    return paths.filter((_path, index) => isWorld[index])
  }

  getPath(name: string): string {
    return resolveChild(this.path, name)
  }

  /**
   * Adds a world once it is complete. If its name is taken, a number is appended.
   * @param fill creates the world at a path where nothing exists yet
   */
  async add(name: string, fill: (path: string) => Promise<unknown>): Promise<string> {
    const [path] = await this.addAll(async (hidden) => {
      await fill(hidden)
      return new Map([[hidden, name]])
    })
    return path!
  }

  /**
   * Adds several worlds, once all are complete.
   * @param fill creates them at or below a path where nothing exists yet, and returns the name of each by its path
   */
  async addAll(fill: (path: string) => Promise<Map<string, string>>): Promise<string[]> {
    return this.#hide(async (hidden) => {
      const paths: string[] = []
      for (const [world, name] of await fill(hidden)) paths.push(await this.#place(name, (path) => rename(world, path)))
      return paths
    })
  }

  async link(target: string): Promise<string> {
    return this.#place(basename(target), (path) => linkDirectory(target, path))
  }

  /** Moves a shared world here if links are not possible. From another disk it is copied, as other instances may have links to it. */
  async bring(from: string): Promise<string> {
    try {
      return await this.#place(basename(from), (path) => rename(from, path))
    } catch (error) {
      if (!isSystemError(error, 'EXDEV')) throw error
      return this.add(basename(from), (copy) => copyPassively(from, copy))
    }
  }

  /** Moves a world here from another folder, and returns its new path. If its name is taken, the time is appended. */
  async take(from: string, name = basename(from)): Promise<string> {
    const addTime = (name: string) => `${name}-${Date.now()}`
    try {
      return await this.#place(name, (path) => rename(from, path), addTime)
    } catch (error) {
      if (!isSystemError(error, 'EXDEV')) throw error
      const moved = await this.#hide(async (hidden) => {
        await move(from, hidden)
        return this.#place(name, (path) => rename(hidden, path), addTime)
      })
      await removeFolder(from)
      return moved
    }
  }

  /** Deletes a world, or only the link to it, in one step, so that an incomplete world is never visible. */
  async remove(name: string): Promise<void> {
    const path = this.getPath(name)
    await this.#hide((hidden) => rename(path, hidden)).catch((error) => {
      if (!isSystemError(error, ENOENT_ERROR)) throw error
    })
  }

  async isLinkedFrom(path: string): Promise<boolean> {
    const target = await getLinkTarget(path)
    return !!target && isInside(this.path, target)
  }

  /** Deletes temporary folders that a crash has left. */
  async clean(): Promise<void> {
    const names = await readdirIfPresent(this.path)
    const paths = names.filter(isUnfinishedWorld).map((name) => join(this.path, name))
    await Promise.all(paths.map((path) => unfinished.has(basename(path)) || removeFolder(path)))
  }

  /** The parent folder must exist. If it does not, its disk may not be connected. */
  async #make() {
    await requireFolder(dirname(this.path))
    await makeFolder(this.path)
  }

  /** Runs `work` with a path for temporary files, which is not listed as a world, and deletes them afterwards. */
  async #hide<Result>(work: (hidden: string) => Promise<Result>): Promise<Result> {
    await this.#make()
    const hidden = join(this.path, `${UNFINISHED}${randomUUID()}`)
    unfinished.add(basename(hidden))
    try {
      return await work(hidden)
    } finally {
      await removeFolder(hidden)
      unfinished.delete(basename(hidden))
    }
  }

  /**
   * Puts a world into this folder, under another name if its own is taken.
   * @param put creates the world at a path, and rejects if that exists
   */
  async #place(name: string, put: (path: string) => Promise<unknown>, vary = (name: string, attempt: number) => `${name} (${attempt})`): Promise<string> {
    await this.#make()
    for (let attempt = 0; ; attempt++) {
      const path = join(this.path, attempt ? vary(name, attempt) : name)
      if (await isTaken(path)) continue
      try {
        await put(path)
        return path
      } catch (error) {
        // If another world has taken the name meanwhile, try the next one.
        if (!(await isTaken(path))) throw error
      }
    }
  }
}
