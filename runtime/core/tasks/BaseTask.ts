import { InternalError } from '#shared/exceptions/AnyError'
import { createPromiseSignal } from '#shared/util/promiseSignal'
import { TaskState } from '#shared/tasks/TaskState'
import type { FileUse } from './FileUse.ts'

export class CancelledError extends InternalError {
  constructor() {
    super('CancelledError', 'Cancelled')
  }
}

/** Time, in ms, that a cancelled task gets to stop. Then it counts as stopped. */
export const CANCEL_TIMEOUT = 5000

/** Callbacks for the events of a task and its child tasks. */
export interface TaskContext {
  /** Returns the id of the task. Called once, at its start. */
  fork?(task: BaseTask<any>): number
  onStart?(task: BaseTask<any>): void
  /** @param chunkSize number of bytes or items since the last update */
  onUpdate?(task: BaseTask<any>, chunkSize?: number): void
  onSucceed?(task: BaseTask<any>, result: unknown): void
  /** Called when the task has failed, but not when it was cancelled. */
  onFailed?(task: BaseTask<any>, error: unknown): void
  onPaused?(task: BaseTask<any>): void
  onResumed?(task: BaseTask<any>): void
  onCancelled?(task: BaseTask<any>): void
}

function createFork(): () => number {
  let next = 0
  return () => next++
}

/** A long operation whose progress can be shown, and that can be paused, resumed and cancelled. */
export abstract class BaseTask<Result = unknown> {
  state = TaskState.Idle
  progress = 0
  /** Size of the whole work, in the unit of `progress`; -1 while it is unknown. */
  total = -1
  id = 0
  /** Names of all tasks from the root to this one, joined by dots. Also the key of the text that is shown for the task. */
  path = ''
  name = ''
  /** Details such as the instance, by name. Pages find the task by them, and fill the placeholders in its text. */
  param: Record<string, any> = {}
  from?: string
  to?: string
  parent?: BaseTask<any>
  /** The user's files that the task works on. Other tasks may not disturb it there, and the launcher waits for its end before quitting. */
  files?: FileUse
  /** Whether the user can pause and cancel the task. */
  isOperable = true
  /** Whether the task waits for the network. */
  isOffline = false
  /** The task's error in the form that pages show. Set by `TaskManager`. */
  error?: unknown
  /** Called when the task has paused. For the task's creator, as `context` belongs to the code that runs the task. */
  onPaused?: () => void

  protected readonly context: TaskContext = {}
  #result?: Result
  #failure?: unknown
  #pausing?: Promise<void>
  readonly #completion = createPromiseSignal<Result>()
  /** Resolves when the work has ended, even with an error. */
  readonly ended = createPromiseSignal()

  constructor() {
    // Callers need not wait for the task: `context` reports the error, too.
    this.#completion.promise.catch(() => {})
  }

  get isCancelled() {
    return this.state === TaskState.Cancelled
  }

  get isPaused() {
    return this.state === TaskState.Paused
  }

  get isDone() {
    return this.state === TaskState.Succeed
  }

  get isRunning() {
    return this.state === TaskState.Running
  }

  setName(name: string, param?: Record<string, any>): this {
    this.name = name
    if (param) this.param = param
    return this
  }

  uses(files: FileUse): this {
    this.files = files
    return this
  }

  start(context: TaskContext = {}, parent?: BaseTask<any>): void {
    if (this.isCancelled) throw new CancelledError()
    if (this.state !== TaskState.Idle) return
    Object.assign(this.context, context)
    this.context.fork ??= createFork()
    this.parent = parent
    this.state = TaskState.Running
    this.id = this.context.fork(this)
    this.path = parent ? `${parent.path}.${this.name}` : this.name
    this.context.onStart?.(this)
    void this.#run()
  }

  /** Waits for the result. Rejects with the task's error, or with a `CancelledError` as soon as it is cancelled. */
  wait(): Promise<Result> {
    return this.#completion.promise
  }

  async startAndWait(context?: TaskContext, parent?: BaseTask<any>): Promise<Result> {
    this.start(context, parent)
    return this.wait()
  }

  /** The result; undefined until the task has succeeded. Throws if it has failed. */
  get(): Result | undefined {
    if (this.state === TaskState.Failed) throw this.#failure
    return this.isDone ? this.#result : undefined
  }

  async pause(): Promise<void> {
    if (!this.isRunning) return
    // If the work ends before it notices the pause, `pauseTask` never resolves.
    await (this.#pausing = Promise.race([this.pauseTask(), this.ended]))
    if (!this.isRunning) return
    this.state = TaskState.Paused
    this.context.onPaused?.(this)
    this.onPaused?.()
  }

  async resume(): Promise<void> {
    // The task may be about to pause. Without waiting for that, it would stay paused.
    if (this.isRunning) await this.#pausing
    if (!this.isPaused) return
    this.state = TaskState.Running
    await this.resumeTask()
    this.context.onResumed?.(this)
  }

  /** @param timeout time in ms to wait until the work has stopped; unlimited by default */
  async cancel(timeout?: number): Promise<void> {
    if (!this.isRunning && !this.isPaused && this.state !== TaskState.Idle) return
    if (this.state === TaskState.Idle) this.ended.resolve()
    this.state = TaskState.Cancelled
    this.#completion.reject(new CancelledError())
    let timer: NodeJS.Timeout | undefined
    const limit = new Promise<void>((resolve) => {
      if (timeout !== undefined) timer = setTimeout(resolve, timeout)
    })
    try {
      await Promise.race([this.cancelTask(timeout), limit])
    } finally {
      clearTimeout(timer)
      this.context.onCancelled?.(this)
    }
  }

  /** Reports progress to the context and to all parent tasks. */
  update(chunkSize?: number): void {
    this.context.onUpdate?.(this, chunkSize)
    this.parent?.onChildUpdate(chunkSize)
  }

  map<Mapped>(transform: (this: this, result: Result) => Mapped | Promise<Mapped>): BaseTask<Mapped> {
    const runTask = this.runTask
    const mapped = this as unknown as BaseTask<Mapped>
    mapped.runTask = async () => transform.call(this, await runTask.call(this))
    return mapped
  }

  protected abstract runTask(): Promise<Result>
  /** Resolves when the work is paused. */
  protected abstract pauseTask(): Promise<void>
  protected abstract resumeTask(): Promise<void>
  /** Resolves when the work has stopped. */
  protected abstract cancelTask(timeout?: number): Promise<void>

  protected onChildUpdate(_chunkSize?: number): void {}

  async #run() {
    try {
      const result = await this.runTask()
      // If the work could not be stopped in time, the task counts as succeeded. Its callers have got a `CancelledError` long ago.
      this.state = TaskState.Succeed
      this.#result = result
      this.#completion.resolve(result)
    } catch (error) {
      this.#failure = error
      this.#completion.reject(error)
      if (!this.isCancelled) this.state = TaskState.Failed
    }
    this.ended.resolve()
    if (this.isDone) this.context.onSucceed?.(this, this.#result)
    else if (!this.isCancelled) this.context.onFailed?.(this, this.#failure)
  }
}
