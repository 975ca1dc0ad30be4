import { createPromiseSignal } from '#shared/util/promiseSignal'
import { type BaseTask, CANCEL_TIMEOUT, CancelledError } from '../../core/tasks/BaseTask.ts'
import type { SubmitTask } from '../../core/tasks/keys.ts'

/** One piece of work on the files of an instance, such as an installation, including the wait until earlier ones have ended. */
export class InstallRun {
  hasBegun = false
  /** Set once the new files are being moved into the instance. */
  moved?: Promise<void>
  /** Whether another installation has cancelled this one, to take its turn. */
  isReplaced = false
  readonly ended = createPromiseSignal()
  #isOver = false
  #task?: BaseTask

  /**
   * @param endsPaused whether this run cancels a paused one instead of waiting for it
   * @param isAwaited whether a run with `endsPaused` waits for this one
   */
  constructor(
    readonly path: string,
    readonly endsPaused: boolean,
    private readonly isAwaited: () => boolean,
  ) {}

  /** Runs the task of an installation. If it is cancelled while files are being moved, the installation still completes. */
  async follow(task: BaseTask, submit: SubmitTask): Promise<void> {
    if (this.#isOver) throw new CancelledError()
    this.#task = task
    task.onPaused = this.makeWay
    this.moved = undefined
    try {
      await submit(task)
    } catch (error) {
      if (!this.moved) throw error
      await this.moved
    }
  }

  /** Cancels the run, and completes when it no longer writes to the instance. */
  readonly end = async (): Promise<void> => {
    this.#isOver = true
    await this.#task?.cancel(CANCEL_TIMEOUT)
    await this.ended
  }

  /** Cancels the run if it is paused while another installation waits for it. */
  readonly makeWay = (): void => {
    if (!this.#task?.isPaused || !this.isAwaited()) return
    this.isReplaced = true
    void this.end()
  }
}
