/*
 * Starts submitted tasks and turns their callbacks into events that carry the id of the submitted
 * tree. A task with files first passes the work register, which can refuse it or answer with the
 * result of an equal running one. Otherwise the root gets a context with a fresh id and is listed
 * under that id from its start until its final event has gone out.
 */
import { randomUUID } from 'node:crypto'
import { EventEmitter } from 'node:events'
import type { TaskError } from '#shared/tasks/taskPayloads'
import { createPromiseSignal } from '#shared/util/promiseSignal'
import { explainEach } from '../errors/explainEach.ts'
import { getNormalizeException } from '../errors/getNormalizeException.ts'
import { getSerializedError } from '../errors/getSerializedError.ts'
import type { Logger } from '../logs/Logger.ts'
import { CancelledError, type BaseTask, type TaskContext } from './BaseTask.ts'
import type { TaskEvents, Tasks } from './keys.ts'
import type { WorkRegister } from './WorkRegister.ts'

export class TaskManager implements Tasks {
  readonly emitter = new EventEmitter<TaskEvents>()
  readonly trees = new Map<string, BaseTask>()

  constructor(
    private readonly logger: Logger,
    private readonly works: WorkRegister,
  ) {
    // Every open window adds a listener, so Node's warning about leaks would be false.
    this.emitter.setMaxListeners(0)
  }

  /**
   * A map keeps insertion order, so the last entry is the root that started most recently.
   */
  getActiveTask = () => [...this.trees.values()].at(-1)

  submit = <Result>(root: BaseTask<Result>): Promise<Result> => (root.files ? this.works.run(root, root.files, () => this.run(root)) : this.run(root))

  private async run<Result>(root: BaseTask<Result>): Promise<Result> {
    const ended = createPromiseSignal()
    try {
      return await root.startAndWait(this.createContext(randomUUID(), ended.resolve))
    } finally {
      // A cancelled task may still write for a moment. Its caller has to keep the locks of those files until then.
      await ended
    }
  }

  private createContext(tree: string, onEnded: () => void): TaskContext {
    const report = (event: 'pause' | 'resume') => (task: BaseTask) => void this.emitter.emit(event, tree, task)
    // Listeners run synchronously and still find the root in `trees`, since it is removed after
    // the event. Child tasks stop at the parent check: only the end of the root releases `run`.
    const end = (event: 'success' | 'cancel' | 'fail', task: BaseTask) => {
      if (event === 'fail') this.emitter.emit(event, tree, task, task.error as TaskError)
      else this.emitter.emit(event, tree, task)
      if (task.parent) return
      this.logger.log('Task done and delete record!')
      this.trees.delete(tree)
      onEnded()
    }
    return {
      onStart: (task) => {
        if (!task.parent) this.trees.set(tree, task)
        this.emitter.emit('start', tree, task)
      },
      onUpdate: (task, chunkSize) => void this.emitter.emit('update', tree, task, chunkSize),
      onPaused: report('pause'),
      onResumed: report('resume'),
      onSucceed: (task) => end('success', task),
      onCancelled: (task) => end('cancel', task),
      // The error is serialized before `end`, because the fail event passes on `task.error`. Until
      // then the root stays listed and its submitter waits. A cancellation that arrives as an
      // error counts as a cancel and is not logged.
      onFailed: async (task, error) => {
        if (error instanceof CancelledError) return end('cancel', task)
        const exception = await getNormalizeException(error)
        task.error = await getSerializedError(exception ?? (await explainEach(error)))
        this.logger.warn(`Task ${task.path} (${task.constructor.name}) ${task.name}(${tree}) failed!`)
        if (exception) this.logger.warn(exception)
        else this.logger.error(error as Error)
        end('fail', task)
      },
    }
  }
}
