import { InternalError } from '#shared/exceptions/AnyError'
import { createPromiseSignal } from '#shared/util/promiseSignal'
import { TaskState } from '#shared/tasks/TaskState'
import type { FileUse } from './FileUse.ts'

/** The one error that means a stop on request. */
export class CancelledError extends InternalError {
  constructor() {
    super('CancelledError', 'Cancelled')
  }
}

/** How long a task may take to stop before it counts as stopped, in milliseconds. */
export const CANCEL_TIMEOUT = 5000

/** What a task reports to while it runs. One record serves a whole tree of tasks. */
export interface TaskContext {
  /** Gives the task its id; called once, when it starts. */
  fork?(task: BaseTask<any>): number
  onStart?(task: BaseTask<any>): void
  /** @param chunkSize the bytes or items done since the last report */
  onUpdate?(task: BaseTask<any>, chunkSize?: number): void
  onSucceed?(task: BaseTask<any>, result: unknown): void
  /** Not called for a task that was cancelled. */
  onFailed?(task: BaseTask<any>, error: unknown): void
  onPaused?(task: BaseTask<any>): void
  onResumed?(task: BaseTask<any>): void
  onCancelled?(task: BaseTask<any>): void
}

/** A counter for the ids of one tree: 0, 1, 2, … */
function createFork(): () => number {
  let next = 0
  return () => next++
}

/** A long operation that can be watched, paused, resumed and cancelled. */
export abstract class BaseTask<Result = unknown> {
  state = TaskState.Idle
  progress = 0
  /** In the unit of `progress`; -1 until it is known. */
  total = -1
  id = 0
  /** The names from the root to this task, joined by points: the key of the message that is shown for it. */
  path = ''
  name = ''
  /** The named arguments of the message. */
  param: Record<string, any> = {}
  /** Where the current transfer comes from. */
  from?: string
  to?: string
  parent?: BaseTask<any>
  /** The player's files that it works on. Nobody else takes them away meanwhile, and the program does not end before it. */
  files?: FileUse
  /** Whether it can be paused and cancelled. */
  isOperable = true
  /** Whether it waits for the network. */
  isOffline = false
  /** The failure as it is shown to pages; set by the executor. */
  error?: unknown
  /** Set by whoever made the task, to hear when it rests. The context is the executor's. */
  onPaused?: () => void

  protected readonly context: TaskContext = {}
  #result?: Result
  #failure?: unknown
  #pausing?: Promise<void>
  readonly #completion = createPromiseSignal<Result>()
  /** Settles when the work has ended, whatever its outcome. */
  readonly ended = createPromiseSignal()

  constructor() {
    // Nobody has to wait for a task; its failure is reported through the context as well.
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

  /** Tells which of the player's files the task works on. */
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

  /** The result of the task; fails with its error, or with `CancelledError` from the moment it is cancelled. */
  wait(): Promise<Result> {
    return this.#completion.promise
  }

  async startAndWait(context?: TaskContext, parent?: BaseTask<any>): Promise<Result> {
    this.start(context, parent)
    return this.wait()
  }

  /** The result, if there is one already. */
  get(): Result | undefined {
    if (this.state === TaskState.Failed) throw this.#failure
    return this.isDone ? this.#result : undefined
  }

  async pause(): Promise<void> {
    if (!this.isRunning) return
    // Work that ends before the pause reaches it never tells that it has paused.
    await (this.#pausing = Promise.race([this.pauseTask(), this.ended]))
    if (!this.isRunning) return
    this.state = TaskState.Paused
    this.context.onPaused?.(this)
    this.onPaused?.()
  }

  async resume(): Promise<void> {
    // It may be about to rest, and nobody would wake it again.
    if (this.isRunning) await this.#pausing
    if (!this.isPaused) return
    this.state = TaskState.Running
    await this.resumeTask()
    this.context.onResumed?.(this)
  }

  /** @param timeout how long to wait for the work to stop, in milliseconds; without it, until it has stopped */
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

  /** Reports progress to the context and to every task above this one. */
  update(chunkSize?: number): void {
    this.context.onUpdate?.(this, chunkSize)
    this.parent?.onChildUpdate(chunkSize)
  }

  /** Makes the task complete with what `transform` makes of its result. */
  map<Mapped>(transform: (this: this, result: Result) => Mapped | Promise<Mapped>): BaseTask<Mapped> {
    const runTask = this.runTask
    const mapped = this as unknown as BaseTask<Mapped>
    mapped.runTask = async () => transform.call(this, await runTask.call(this))
    return mapped
  }

  protected abstract runTask(): Promise<Result>
  /** Completes once the work rests. */
  protected abstract pauseTask(): Promise<void>
  protected abstract resumeTask(): Promise<void>
  /** Completes once the work has stopped. */
  protected abstract cancelTask(timeout?: number): Promise<void>

  protected onChildUpdate(_chunkSize?: number): void {}

  async #run() {
    try {
      const result = await this.runTask()
      // Work that a cancel could not stop in time counts as done; those who waited were released long ago.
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
