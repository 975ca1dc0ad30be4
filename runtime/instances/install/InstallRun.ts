import { createPromiseSignal } from '#shared/util/promiseSignal'
import { type BaseTask, CANCEL_TIMEOUT, CancelledError } from '../../core/tasks/BaseTask.ts'
import type { SubmitTask } from '../../core/tasks/keys.ts'

/** The time in which installations have an instance to themselves, and the wait for it. */
export class InstallRun {
  hasBegun = false
  /** Present from the moment in which the new files begin to take their places. */
  moved?: Promise<void>
  /** Whether another installation of the player's has ended this one. */
  isReplaced = false
  readonly ended = createPromiseSignal()
  #isOver = false
  #task?: BaseTask

  /**
   * @param endsPaused whether a paused one makes way for it
   * @param isAwaited whether another such one waits for this one to end
   */
  constructor(
    readonly path: string,
    readonly endsPaused: boolean,
    private readonly isAwaited: () => boolean,
  ) {}

  /** Runs the task of an installation. One that is cancelled when its files move already completes all the same. */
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

  /** Cancels what is still to come, and completes when nothing writes to the instance any more. */
  readonly end = async (): Promise<void> => {
    this.#isOver = true
    await this.#task?.cancel(CANCEL_TIMEOUT)
    await this.ended
  }

  /** Ends what is paused once another installation waits for it. */
  readonly makeWay = (): void => {
    if (!this.#task?.isPaused || !this.isAwaited()) return
    this.isReplaced = true
    void this.end()
  }
}
