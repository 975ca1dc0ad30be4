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

/** The moves of an installation, by the paths in the instance. */
interface FileMoves {
  /** Files that leave the instance: to the backups if `isKept`, else they are deleted at the end. */
  removed: { path: string; isKept: boolean }[]
  /** Paths of the new files. */
  added: string[]
}

type Move = [from: string, to: string]

const MOVES_AT_ONCE = 16

/**
 * The folder beside an instance that collects its new files. Once it has all of them, they are exchanged with the old ones. The list of
 * moves is written first, so that the next start can complete them after a crash.
 */
export class InstallWorkspace {
  readonly #movesFile: string

  /** @param backup folder to which replaced files of the player are moved */
  constructor(
    private readonly instancePath: string,
    readonly path: string,
    private readonly backup: string,
  ) {
    this.#movesFile = join(path, 'moves.json')
  }

  /** The path of a new file in the workspace. */
  getStagedPath(path: string): string {
    return join(this.path, 'new', path)
  }

  /** The path of a file in the instance. */
  getTarget(path: string): string {
    return join(this.instancePath, path)
  }

  /**
   * Gives a new file in the workspace the name that it will have in the instance.
   * @param place its present path in the workspace
   */
  async rename(place: string, path: string): Promise<void> {
    if (place !== this.getStagedPath(path)) await moveFile(place, this.getStagedPath(path))
  }

  /**
   * Moves the new files into the instance. If one of them cannot be moved, all moves are undone.
   * @param startTime when the updates were computed. A file that was written later belongs to the player, and is copied to the backups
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
      // A link was made by the player, as installations create none.
      const isPlayers = (now: Stats) => operation.startsWith('backup') || now.isSymbolicLink() || now.ctimeMs > startTime
      if (stats && !stats.isDirectory()) moves.removed.push({ path: file.path, isKept: isPlayers(stats) })
      if (operation.endsWith('add')) moves.added.push(file.path)
    }
    await replaceFile(this.#movesFile, JSON.stringify(moves))

    const done: Move[] = []
    try {
      await this.#move(moves, done)
    } catch (error) {
      // If some moves cannot be undone, the list of moves stays, and the next attempt completes them.
      if (await undo(done)) await unlink(this.#movesFile)
      throw error
    }
  }

  /** Completes the moves after a crash. Returns whether there were any. */
  async finish(): Promise<boolean> {
    const moves: FileMoves | undefined = await tryReadJson(this.#movesFile)
    if (!moves) return false
    const added = await Promise.all(moves.added.map(async (path) => ((await isTaken(this.getStagedPath(path))) ? [path] : [])))
    // The player may have changed files since the crash, so those that are still in the instance go to the backups.
    const removed = await Promise.all(moves.removed.map(async ({ path, isKept }) => ({ path, isKept: isKept || !(await isTaken(this.#getRemovedPath(path))) })))
    await this.#move({ removed, added: added.flat() })
    return true
  }

  /** Whether the instance may have a mix of old and new files. */
  async isMoving(): Promise<boolean> {
    return exists(this.#movesFile)
  }

  async delete(): Promise<void> {
    // Delete the list of moves first: if the deletion is interrupted, the next start must not complete the moves.
    await unlink(this.#movesFile).catch(handleOnlyNotFound)
    await removeFolder(this.path)
  }

  /** The path in the workspace of an old file that is deleted at the end. */
  #getRemovedPath(path: string): string {
    return join(this.path, 'old', path)
  }

  /**
   * Moves old files out of the instance, and new ones into it.
   * @param done receives every completed move
   */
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
      // The player may have created a folder in a new file's place in the meantime. It is only replaced if it is empty.
      if ((await isDirectory(target)) && !(await removeIfEmpty(target))) return
      if (await isTaken(target)) await move(target, join(this.backup, `${path}.${Date.now()}`))
      await move(this.getStagedPath(path), target)
    })
  }
}

/** Undoes moves in reverse order, since new files have the paths of old ones. Returns whether it worked for all. */
async function undo(moves: Move[]): Promise<boolean> {
  try {
    for (const [from, to] of moves.reverse()) await moveFile(to, from)
    return true
  } catch {
    return false
  }
}

/** Runs the work for all items. If one fails, it still waits for the others before it throws. */
async function forEach<Item>(items: Item[], work: (item: Item) => Promise<void>): Promise<void> {
  const limit = pLimit(MOVES_AT_ONCE)
  const results = await Promise.allSettled(items.map((item) => limit(work, item)))
  const failure = results.find((result) => result.status === 'rejected')
  if (failure) throw failure.reason
}
