import { createPromiseSignal, type PromiseSignal } from '#shared/util/promiseSignal'
import { BaseTask } from './BaseTask.ts'
import type { FileUse } from './FileUse.ts'

export type Next = () => Promise<void>
export type RunPart = <Result>(part: BaseTask<Result>) => Promise<Result>

/** Work on many files, such as the copy of a game. It rests and ends between two of them. */
export class FileWork<Result> extends BaseTask<Result> {
  readonly #stop = new AbortController()
  #resumed?: PromiseSignal<void>
  /** Such as the archive that is being packed. */
  #part?: BaseTask<any>

  /**
   * @param name the key of the message that names the work
   * @param run does it, and calls `next` before each file. What is a task itself it hands to `runPart`
   */
  constructor(
    name: string,
    param: Record<string, unknown>,
    files: FileUse,
    private readonly run: (next: Next, runPart: RunPart) => Promise<Result>,
  ) {
    super()
    this.setName(name, param).uses(files)
    // What never asks can neither rest nor end: nobody wants half a game deleted.
    this.isOperable = run.length > 0
  }

  protected override runTask() {
    const next = async () => {
      await this.#resumed?.promise
      this.#stop.signal.throwIfAborted()
    }
    return this.run(next, async (part) => {
      await next()
      this.#part = part
      // Nobody is told of it: the work shows as one. A cancelled one still ends what it has begun, and whoever clears up comes after that.
      return part.startAndWait({}, this).finally(() => part.ended)
    })
  }

  protected override onChildUpdate(chunkSize?: number) {
    this.progress = this.#part!.progress
    this.total = this.#part!.total
    this.update(chunkSize)
  }

  protected override async pauseTask() {
    this.#resumed ??= createPromiseSignal()
    await this.#part?.pause()
  }

  protected override async resumeTask() {
    this.#resumed?.resolve()
    this.#resumed = undefined
    await this.#part?.resume()
  }

  protected override async cancelTask() {
    this.#stop.abort()
    await this.#part?.cancel()
    await this.resumeTask()
    await this.ended
  }
}
