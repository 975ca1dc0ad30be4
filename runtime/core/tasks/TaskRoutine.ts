import type { BaseTask } from './BaseTask.ts'
import { TaskGroup } from './TaskGroup.ts'

type TaskExecutor<Result> = (this: TaskRoutine<any>) => Result | Promise<Result>

/** A task whose steps are child tasks, run by a function. */
export class TaskRoutine<Result = unknown> extends TaskGroup<Result> {
  constructor(
    name: string,
    readonly executor: TaskExecutor<Result>,
    param: Record<string, any> = {},
  ) {
    super()
    this.setName(name, param)
  }

  /** Runs a child task as the next step. */
  async yield<ChildResult>(child: BaseTask<ChildResult>): Promise<ChildResult> {
    while (this.paused) await this.paused
    if (!this.isRunning) throw new Error('IllegalState')
    return this.startChild(child)
  }

  /** Runs the steps of another routine as steps of this one. The other routine is never started itself. */
  async concat<OtherResult>(routine: TaskRoutine<OtherResult>): Promise<OtherResult> {
    return routine.executor.call(this)
  }

  protected override async runTask(): Promise<Result> {
    return this.executor.call(this)
  }
}

/** Creates a task from a function: `task('install', async function () { await this.yield(…) })` */
export function task<Result>(name: string, executor: TaskExecutor<Result>, param?: Record<string, any>): TaskRoutine<Result> {
  return new TaskRoutine(name, executor, param)
}
