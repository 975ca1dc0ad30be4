import { realpath } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import { AnyError } from '#shared/exceptions/AnyError'
import type { WorkName } from '#shared/tasks/WorkName'
import { createPromiseSignal } from '#shared/util/promiseSignal'
import { getSpelling } from '../../files/isSamePath.ts'
import type { BaseTask } from './BaseTask.ts'
import type { FileUse } from './FileUse.ts'

type LocatedUse = Required<Omit<FileUse, 'isTakenUp'>>

/** Somebody wants to change what a task still reads, or to read what it is still changing. */
class FilesInUseError extends AnyError {
  constructor(readonly task: WorkName) {
    super('FilesInUseError', `"${task.path}" still needs these files`)
  }
}

/** Knows what is being done to the player's files, from its beginning to its end. */
export class WorkRegister {
  readonly #works = new Map<BaseTask<any>, LocatedUse>()

  get isEmpty() {
    return this.#works.size === 0
  }

  /**
   * Runs a task that nothing else may disturb. Who asks for what is already being done gets the outcome of that: an
   * impatient second click would copy a game twice.
   */
  async run<Result>(task: BaseTask<Result>, files: FileUse, run: () => Promise<Result>): Promise<Result> {
    const use = await locate(files)
    for (const [other, same] of this.#works) {
      const isSame = other.name === task.name && isDeepStrictEqual([other.param, same], [task.param, use])
      if (isSame && !other.isCancelled) return other.wait()
    }
    this.#refuse(this.#findConflict(use))
    // What was cancelled may take a while to clear up, and who has cancelled it need not wait for that.
    this.#works.set(task, use)
    void task.ended.then(() => this.#works.delete(task))
    return run()
  }

  /** Fails when a task would lose by it that somebody uses these files now. For what takes no time itself. */
  async assertFree(files: FileUse) {
    this.#refuse(this.#findConflict(await locate(files)))
  }

  /** Fails while anything is being done. For what ends the program without waiting. */
  assertEmpty() {
    this.#refuse([...this.#works.keys()][0])
  }

  /** Waits until no task is in the way, or fails once the signal says that nobody waits any more. What is paused goes on. */
  async whenFree(files: FileUse, signal?: AbortSignal) {
    const use = await locate(files)
    const given = createPromiseSignal()
    const giveUp = () => given.reject(signal!.reason)
    signal?.addEventListener('abort', giveUp)
    try {
      signal?.throwIfAborted()
      for (let other = this.#findConflict(use); other; other = this.#findConflict(use)) {
        void other.resume()
        await Promise.race([other.ended, given])
      }
    } finally {
      signal?.removeEventListener('abort', giveUp)
    }
  }

  /** Waits until all is done, also what the user has paused. */
  async finish() {
    while (!this.isEmpty) {
      for (const task of this.#works.keys()) void task.resume()
      await Promise.all([...this.#works.keys()].map((task) => task.ended))
    }
  }

  #refuse(other: BaseTask | undefined) {
    if (other) throw new FilesInUseError({ path: other.path, param: other.param })
  }

  #findConflict(use: LocatedUse): BaseTask | undefined {
    for (const [task, other] of this.#works) if (disturbs(use, other) || disturbs(other, use)) return task
  }
}

/** Whether one changes what the other needs. */
function disturbs({ changes }: LocatedUse, other: LocatedUse): boolean {
  const needed = [...other.reads, ...other.changes]
  return isAnyInside(changes, needed) || isAnyInside([...needed, ...other.adds], changes)
}

/** Whether any of the paths is one of the folders, or lies in one. With hundreds of mods on both sides, to compare each with each takes seconds. */
function isAnyInside(paths: string[], folders: string[]): boolean {
  const places = new Set(folders)
  const isInOne = (path: string): boolean => places.has(path) || (dirname(path) !== path && isInOne(dirname(path)))
  return paths.some(isInOne)
}

/**
 * Several games can have links to one world. Whoever reads through links needs them as well as what is behind them; whoever
 * deletes a link leaves that alone.
 */
async function locate({ reads = [], changes = [], adds = [] }: FileUse): Promise<LocatedUse> {
  const findAll = async (paths: string[], ...ways: ((path: string) => Promise<string>)[]) => {
    const found = await Promise.all(ways.flatMap((findWay) => paths.map(findWay)))
    return [...new Set([...paths, ...found].map(getSpelling))]
  }
  return {
    reads: await findAll(reads, findPlace, findTarget),
    changes: await findAll(changes, findPlace),
    adds: await findAll(adds, findPlace, findTarget),
  }
}

const findPlace = async (path: string) => join(await findTarget(dirname(path)), basename(path))

/** What is to be written may not be there yet. */
async function findTarget(path: string): Promise<string> {
  return realpath(path).catch(() => (dirname(path) === path ? path : findPlace(path)))
}
