import { basename, dirname, join } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import { AnyError } from '#shared/exceptions/AnyError'
import type { WorkName } from '#shared/tasks/WorkName'
import { findRealPath } from '../../files/findRealPath.ts'
import { getSpelling } from '../../files/isSamePath.ts'
import type { BaseTask } from './BaseTask.ts'
import type { FileUse } from './FileUse.ts'
import { unlessAborted } from './unlessAborted.ts'

type LocatedUse = Required<Omit<FileUse, 'isTakenUp'>>

/** A running task still reads files that are to be changed, or changes files that are to be used. */
class FilesInUseError extends AnyError {
  constructor(readonly task: WorkName) {
    super('FilesInUseError', `"${task.path}" still needs these files`)
  }
}

/** Knows all running tasks on the user's files. */
export class WorkRegister {
  readonly #works = new Map<BaseTask<any>, LocatedUse>()

  get isEmpty() {
    return this.#works.size === 0
  }

  /**
   * Runs a task on the user's files. Throws if it conflicts with a running one. If the same task is already running, returns its
   * result: an impatient second click would copy a game twice.
   */
  async run<Result>(task: BaseTask<Result>, files: FileUse, run: () => Promise<Result>): Promise<Result> {
    const use = await locate(files)
    for (const [other, same] of this.#works) {
      const isSame = other.name === task.name && isDeepStrictEqual([other.param, same], [task.param, use])
      if (isSame && !other.isCancelled) return other.wait()
    }
    this.#refuse(this.#findConflict(use))
    // A cancelled task stays registered until it has cleaned up. Its caller does not wait for that.
    this.#works.set(task, use)
    void task.ended.then(() => this.#works.delete(task))
    return run()
  }

  /** Throws if a running task would be disturbed by the use of these files. For operations that are short themselves. */
  async assertFree(files: FileUse) {
    this.#refuse(this.#findConflict(await locate(files)))
  }

  /** Throws if any task is running. For operations that end the launcher without waiting. */
  assertEmpty() {
    this.#refuse([...this.#works.keys()][0])
  }

  /** Waits until no running task conflicts with the use of these files. Resumes paused tasks. Rejects if the signal is aborted. */
  async whenFree(files: FileUse, signal?: AbortSignal) {
    const use = await locate(files)
    signal?.throwIfAborted()
    for (let other = this.#findConflict(use); other; other = this.#findConflict(use)) {
      void other.resume()
      await unlessAborted(other.ended.promise, signal)
    }
  }

  /** Waits until all tasks have ended, and resumes paused ones. */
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

/** Whether one task changes files that the other one needs. */
function disturbs({ changes }: LocatedUse, other: LocatedUse): boolean {
  const needed = [...other.reads, ...other.changes]
  return isAnyInside(changes, needed) || isAnyInside([...needed, ...other.adds], changes)
}

/** Whether any path is one of the folders or lies inside one. Uses a set: comparing hundreds of mods with each other takes seconds. */
function isAnyInside(paths: string[], folders: string[]): boolean {
  const places = new Set(folders)
  const isInOne = (path: string): boolean => places.has(path) || (dirname(path) !== path && isInOne(dirname(path)))
  return paths.some(isInOne)
}

/**
 * Finds the real places of the files, since several games can have links to one world. Reading through a link needs the link and
 * its target. Deleting a link does not touch the target.
 */
async function locate({ reads = [], changes = [], adds = [] }: FileUse): Promise<LocatedUse> {
  const findAll = async (paths: string[], ...ways: ((path: string) => Promise<string>)[]) => {
    const found = await Promise.all(ways.flatMap((findWay) => paths.map(findWay)))
    return [...new Set([...paths, ...found].map(getSpelling))]
  }
  return {
    reads: await findAll(reads, findPlace, findRealPath),
    changes: await findAll(changes, findPlace),
    adds: await findAll(adds, findPlace, findRealPath),
  }
}

const findPlace = async (path: string) => join(await findRealPath(dirname(path)), basename(path))
