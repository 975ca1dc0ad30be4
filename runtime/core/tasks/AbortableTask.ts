import { createPromiseSignal, type PromiseSignal } from '#shared/util/promiseSignal'
import { BaseTask, CancelledError } from './BaseTask.ts'

/** A task that is paused by aborting its work, and resumed by running the work again. */
export abstract class AbortableTask<Result = unknown> extends BaseTask<Result> {
  /** Pause of the task: set from the request to pause until the task is resumed or cancelled. */
  #pausing?: { stopped: PromiseSignal<void>; resumed: PromiseSignal<void> }

  /** Does the work. When it runs again after a pause, it continues with what already exists. */
  protected abstract process(): Promise<Result>
  /** Makes the running `process` reject with an error that `isAbortedError` recognizes. */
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
        // Without a request to stop, this is an ordinary error. Running the work again could repeat it forever.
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
