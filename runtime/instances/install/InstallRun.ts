import { createPromiseSignal } from '#shared/util/promiseSignal'
import { type BaseTask, CANCEL_TIMEOUT, CancelledError } from '../../core/tasks/BaseTask.ts'
import type { SubmitTask } from '../../core/tasks/keys.ts'

/** The time in which installations have an instance to themselves. */
export class InstallRun {
  /** Present from the moment in which the new files begin to take their places. */
  moved?: Promise<void>
  /** Whether another installation of the player's has ended this one. */
  isReplaced = false
  readonly ended = createPromiseSignal()
  #isOver = false
  #task?: BaseTask

  constructor(readonly path: string) {}

  /** Runs the task of an installation. One that is cancelled when its files move already completes all the same. */
  async follow(task: BaseTask, submit: SubmitTask): Promise<void> {
    if (this.#isOver) throw new CancelledError()
    this.#task = task
    this.moved = undefined
    try {
      await submit(task)
    } catch (error) {
      if (!this.moved) throw error
      await this.moved
    }
  }

  /** Cancels what is still to come, and completes when nothing writes to the instance any more. */
  readonly end = async (): Promise<void> => {
    this.#isOver = true
    await this.#task?.cancel(CANCEL_TIMEOUT)
    await this.ended
  }

  async endIfPaused(): Promise<void> {
    if (!this.#task?.isPaused) return
    this.isReplaced = true
    await this.end()
  }
}
