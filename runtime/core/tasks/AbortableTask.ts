import { createPromiseSignal, type PromiseSignal } from '#shared/util/promiseSignal'
import { BaseTask, CancelledError } from './BaseTask.ts'

/** A task whose work is stopped by a pause and run again from its beginning by a resume. */
export abstract class AbortableTask<Result = unknown> extends BaseTask<Result> {
  /** Present from the request to pause until the task is resumed or cancelled. */
  #pausing?: { stopped: PromiseSignal<void>; resumed: PromiseSignal<void> }

  /** The work. When it is run again it goes on sensibly from what is already there. */
  protected abstract process(): Promise<Result>
  /** Makes the running `process` fail with an error that `isAbortedError` knows. */
  protected abstract abort(isCancelled: boolean): void
  protected abstract isAbortedError(error: unknown): boolean

  protected override async runTask(): Promise<Result> {
    for (;;) {
      while (this.#pausing) {
        this.#pausing.stopped.resolve()
        await this.#pausing.resumed
      }
      if (this.isCancelled) throw new CancelledError()
      try {
        return await this.process()
      } catch (error) {
        // Without a request to stop, such an error is a failure like any other: running again could repeat it for ever.
        if (!this.isAbortedError(error) || !(this.#pausing || this.isCancelled)) throw error
      }
    }
  }

  protected override async pauseTask(): Promise<void> {
    this.#pausing ??= { stopped: createPromiseSignal(), resumed: createPromiseSignal() }
    this.abort(false)
    await this.#pausing.stopped
  }

  protected override async resumeTask(): Promise<void> {
    this.#pausing?.resumed.resolve()
    this.#pausing = undefined
  }

  protected override async cancelTask(): Promise<void> {
    this.abort(true)
    await this.resumeTask()
    await this.ended
  }
}
