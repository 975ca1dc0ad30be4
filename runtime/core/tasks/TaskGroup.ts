import { createPromiseSignal, type PromiseSignal } from '#shared/util/promiseSignal'
import { joinErrors } from '../errors/joinErrors.ts'
import { BaseTask, CANCEL_TIMEOUT, CancelledError } from './BaseTask.ts'

interface TaskGroupOptions {
  /** Whether the first failure ends the whole; otherwise all tasks run to their end first. */
  throwErrorImmediately?: boolean
  /** The message of the error that stands for several failures. */
  getErrorMessage?(errors: unknown[]): string
}

/** A task made of child tasks. Its progress is the sum of theirs. */
export abstract class TaskGroup<Result = unknown> extends BaseTask<Result> {
  readonly children: BaseTask<any>[] = []
  /** Present while the group is paused or about to be, and settled when it goes on: until then no child starts. */
  protected paused?: PromiseSignal<void>

  /** Runs tasks side by side as children of this one and gives their results in order. */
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
      // Whoever tries again must not meet files that these still write.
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
