import { createPromiseSignal, type PromiseSignal } from '#shared/util/promiseSignal'
import { BaseTask } from './BaseTask.ts'
import type { FileUse } from './FileUse.ts'

export type Next = () => Promise<void>
export type RunPart = <Result>(part: BaseTask<Result>) => Promise<Result>

/** Work on many files, such as copying a game. Can be paused and cancelled between two files. */
export class FileWork<Result> extends BaseTask<Result> {
  readonly #stop = new AbortController()
  #resumed?: PromiseSignal<void>
  /** Running child task, such as packing an archive. */
  #part?: BaseTask<any>

  /**
   * @param name key of the text that describes the work
   * @param run does the work. Calls `next` before each file, and `runPart` to run a child task
   * @param isOperable whether the work may be paused and cancelled. Deleting a game, for example, must not stop halfway
   */
  constructor(
    name: string,
    param: Record<string, unknown>,
    files: FileUse,
    private readonly run: (next: Next, runPart: RunPart) => Promise<Result>,
    override readonly isOperable = true,
  ) {
    super()
    this.setName(name, param).uses(files)
  }

  protected override runTask() {
    const next = async () => {
      await this.#resumed?.promise
      this.#stop.signal.throwIfAborted()
    }
    return this.run(next, async (part) => {
      await next()
      this.#part = part
      // Windows show only the whole work, so the child task reports nothing. A cancelled one may still write until it has ended.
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
