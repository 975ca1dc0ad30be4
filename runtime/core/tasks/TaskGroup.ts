import { createPromiseSignal, type PromiseSignal } from '#shared/util/promiseSignal'
import { joinErrors } from '../errors/joinErrors.ts'
import { BaseTask, CANCEL_TIMEOUT, CancelledError } from './BaseTask.ts'

interface TaskGroupOptions {
  /** Whether the first error cancels all other tasks. Otherwise they run to their end first. */
  throwErrorImmediately?: boolean
  /** Message of the error that combines several ones. */
  getErrorMessage?(errors: unknown[]): string
}

/** A task with child tasks. Its progress is the sum of theirs. */
export abstract class TaskGroup<Result = unknown> extends BaseTask<Result> {
  readonly children: BaseTask<any>[] = []
  /** Set while the group is paused or about to be, and resolved by a resume. No child starts before that. */
  protected paused?: PromiseSignal<void>

  /** Runs tasks in parallel. Resolves with their results in order. */
  async all<Results extends readonly unknown[] | []>(
    tasks: { readonly [Position in keyof Results]: BaseTask<Results[Position]> },
    options: TaskGroupOptions = { throwErrorImmediately: true },
  ): Promise<Results> {
    while (this.paused) await this.paused
    if (this.isCancelled) throw new CancelledError()
    const children = tasks as readonly BaseTask<any>[]
    const errors: unknown[] = []
    const runs = children.map((child) =>
      this.startChild(child).catch((error: unknown) => {
        if (options.throwErrorImmediately || error instanceof CancelledError) throw error
        errors.push(error)
      }),
    )
    try {
      const results = await Promise.all(runs)
      if (errors.length > 0) throw joinErrors(errors, options.getErrorMessage)
      return results as unknown as Results
    } catch (error) {
      // Wait for the other tasks: if the user tries again, none of them may still be writing files.
      if (options.throwErrorImmediately) await Promise.allSettled(children.map((child) => child.cancel(CANCEL_TIMEOUT)))
      throw error
    }
  }

  protected override onChildUpdate(chunkSize?: number): void {
    let total = 0
    let progress = 0
    for (const child of this.children) {
      total += child.total
      progress += child.progress
    }
    this.total = total
    this.progress = progress
    const running = this.children.filter(({ isRunning }) => isRunning)
    this.isOffline = running.length > 0 && running.every(({ isOffline }) => isOffline)
    this.update(chunkSize)
  }

  protected override async pauseTask(): Promise<void> {
    this.paused ??= createPromiseSignal()
    await Promise.allSettled(this.children.map((child) => child.pause()))
  }

  protected override async resumeTask(): Promise<void> {
    this.#letChildrenStart()
    await Promise.all(this.children.map((child) => child.resume()))
  }

  protected override async cancelTask(timeout?: number): Promise<void> {
    this.#letChildrenStart()
    await Promise.allSettled([...this.children.map((child) => child.cancel(timeout)), this.ended])
  }

  protected async startChild<ChildResult>(child: BaseTask<ChildResult>): Promise<ChildResult> {
    this.children.push(child)
    return child.startAndWait(this.context, this)
  }

  #letChildrenStart() {
    this.paused?.resolve()
    this.paused = undefined
  }
}
