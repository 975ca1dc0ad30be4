import { AbortableTask } from './AbortableTask.ts'

/** A task whose work stops when its signal is aborted. A resume runs the work again with a new signal. */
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

  /** After the signal was aborted, every error counts as caused by that. */
  protected override isAbortedError(): boolean {
    return this.#controller.signal.aborted
  }
}
