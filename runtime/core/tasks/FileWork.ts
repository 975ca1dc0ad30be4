import { createPromiseSignal, type PromiseSignal } from '#shared/util/promiseSignal'
import { BaseTask } from './BaseTask.ts'
import type { FileUse } from './FileUse.ts'

/** Work on many files, such as the copy of a game. It rests and ends between two of them. */
export class FileWork<Result> extends BaseTask<Result> {
  readonly #stop = new AbortController()
  #resumed?: PromiseSignal<void>

  /**
   * @param name the key of the message that names the work
   * @param run does it, and calls `next` before each file
   */
  constructor(name: string, param: Record<string, unknown>, files: FileUse, private readonly run: (next: () => Promise<void>) => Promise<Result>) {
    super()
    this.setName(name, param).uses(files)
    // What never asks can neither rest nor end: nobody wants half a game deleted.
    this.isOperable = run.length > 0
  }

  protected override runTask() {
    return this.run(async () => {
      await this.#resumed?.promise
      this.#stop.signal.throwIfAborted()
    })
  }

  protected override async pauseTask() {
    this.#resumed ??= createPromiseSignal()
  }

  protected override async resumeTask() {
    this.#resumed?.resolve()
    this.#resumed = undefined
  }

  protected override async cancelTask() {
    this.#stop.abort()
    await this.resumeTask()
    await this.ended
  }
}
