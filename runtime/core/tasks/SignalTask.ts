import { AbortableTask } from './AbortableTask.ts'

/** A task whose work ends when it gets a signal. A pause ends it so, and a resume begins it again. */
export abstract class SignalTask<Result = unknown> extends AbortableTask<Result> {
  #controller = new AbortController()

  protected abstract work(signal: AbortSignal): Promise<Result>

  protected override process(): Promise<Result> {
    this.#controller = new AbortController()
    return this.work(this.#controller.signal)
  }

  protected override abort() {
    this.#controller.abort()
  }

  /** Whatever fails after the signal has failed because of it. */
  protected override isAbortedError(): boolean {
    return this.#controller.signal.aborted
  }
}
