import type { Stats } from 'node:fs'
import { lstat, unlink } from 'node:fs/promises'
import { join } from 'node:path'
import pLimit from 'p-limit'
import type { InstanceFileUpdate } from '#shared/services/InstanceInstallService'
import { moveFile } from '../../files/moveFile.ts'
import { exists, handleOnlyNotFound, isDirectory, isTaken } from '../../files/presence.ts'
import { removeFolder } from '../../files/removeFolder.ts'
import { replaceFile } from '../../files/replaceFile.ts'
import { tryReadJson } from '../../files/tryReadJson.ts'
import { removeIfEmpty } from './emptyFolders.ts'

/** What has to move for an installation to take effect, by the files' paths in the instance. */
interface FileMoves {
  /** The files that make room. Those that are the player's are kept, the others are deleted at the end. */
  removed: { path: string; isKept: boolean }[]
  /** The new files. */
  added: string[]
}

type Move = [from: string, to: string]

const MOVES_AT_ONCE = 16

/**
 * The folder beside an instance in which its new files wait until all of them are there. Then they change places with the
 * old ones. What is to move is written down before, so that it can be finished after a crash.
 */
export class InstallWorkspace {
  readonly #movesFile: string

  /** @param backup receives the files of the player that make room */
  constructor(
    private readonly instancePath: string,
    readonly path: string,
    private readonly backup: string,
  ) {
    this.#movesFile = join(path, 'moves.json')
  }

  /** Where a new file waits. */
  getStagedPath(path: string): string {
    return join(this.path, 'new', path)
  }

  /** Where a file of the instance belongs. */
  getTarget(path: string): string {
    return join(this.instancePath, path)
  }

  /**
   * Gives a new file the name that it will have in the instance.
   * @param place where it waits
   */
  async rename(place: string, path: string): Promise<void> {
    if (place !== this.getStagedPath(path)) await moveFile(place, this.getStagedPath(path))
  }

  /**
   * Puts the new files into the instance. If any cannot be moved, all is as it was before.
   * @param startTime when the updates were decided. What has been written since is not in them, and belongs to the player
   */
  async apply(updates: InstanceFileUpdate[], startTime: number): Promise<void> {
    const moves: FileMoves = { removed: [], added: [] }
    const changes = updates.filter(({ operation }) => operation !== 'keep')
    const present = new Map<string, Stats>()
    await forEach(changes, async ({ file: { path } }) => {
      const stats = await lstat(this.getTarget(path)).catch(() => undefined)
      if (stats) present.set(path, stats)
    })
    for (const { file, operation } of changes) {
      const stats = present.get(file.path)
      // No installation makes links.
      const isPlayers = (now: Stats) => operation.startsWith('backup') || now.isSymbolicLink() || now.ctimeMs > startTime
      if (stats && !stats.isDirectory()) moves.removed.push({ path: file.path, isKept: isPlayers(stats) })
      if (operation.endsWith('add')) moves.added.push(file.path)
    }
    await replaceFile(this.#movesFile, JSON.stringify(moves))

    const done: Move[] = []
    try {
      await this.#move(moves, done)
    } catch (error) {
      // What cannot be undone now is finished by the next attempt, which needs the list.
      if (await undo(done)) await unlink(this.#movesFile)
      throw error
    }
  }

  /** Finishes what a crash has cut off. Answers whether there was anything. */
  async finish(): Promise<boolean> {
    const moves: FileMoves | undefined = await tryReadJson(this.#movesFile)
    if (!moves) return false
    const added = await Promise.all(moves.added.map(async (path) => ((await isTaken(this.getStagedPath(path))) ? [path] : [])))
    // The player may have changed since what did not get away then.
    const removed = await Promise.all(moves.removed.map(async ({ path, isKept }) => ({ path, isKept: isKept || !(await isTaken(this.#getRemovedPath(path))) })))
    await this.#move({ removed, added: added.flat() })
    return true
  }

  /** Whether some files may have moved and others not. */
  async isMoving(): Promise<boolean> {
    return exists(this.#movesFile)
  }

  async delete(): Promise<void> {
    // Without the list, nobody takes what is left after a crash for something to finish.
    await unlink(this.#movesFile).catch(handleOnlyNotFound)
    await removeFolder(this.path)
  }

  /** Where a file waits that is deleted at the end. */
  #getRemovedPath(path: string): string {
    return join(this.path, 'old', path)
  }

  /** @param done gets every move that was made */
  async #move({ removed, added }: FileMoves, done: Move[] = []) {
    const move = async (from: string, to: string) => {
      await moveFile(from, to)
      done.push([from, to])
    }
    await forEach(removed, async ({ path, isKept }) => {
      const current = this.getTarget(path)
      const place = isKept ? join(this.backup, path) : this.#getRemovedPath(path)
      if (!(await isTaken(place)) && (await isTaken(current)) && !(await isDirectory(current))) await move(current, place)
    })
    await forEach(added, async (path) => {
      const target = this.getTarget(path)
      // The player has made it since. A folder with all it holds never makes room for a file.
      if ((await isDirectory(target)) && !(await removeIfEmpty(target))) return
      if (await isTaken(target)) await move(target, join(this.backup, `${path}.${Date.now()}`))
      await move(this.getStagedPath(path), target)
    })
  }
}

/** In reverse, since a new file may stand where an old one was. Answers whether all could be undone. */
async function undo(moves: Move[]): Promise<boolean> {
  try {
    for (const [from, to] of moves.reverse()) await moveFile(to, from)
    return true
  } catch {
    return false
  }
}

/** Does the work for all items, and fails only when none of it goes on any more. */
async function forEach<Item>(items: Item[], work: (item: Item) => Promise<void>): Promise<void> {
  const limit = pLimit(MOVES_AT_ONCE)
  const results = await Promise.allSettled(items.map((item) => limit(work, item)))
  const failure = results.find((result) => result.status === 'rejected')
  if (failure) throw failure.reason
}
