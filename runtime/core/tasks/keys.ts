import type { EventEmitter } from 'node:events'
import type { TaskError } from '#shared/tasks/taskPayloads'
import type { InjectionKey } from '../registry/ObjectFactory.ts'
import type { BaseTask } from './BaseTask.ts'

/** Runs a task with all its steps, shows it to the user, and gives its result. */
export type SubmitTask = <Result>(root: BaseTask<Result>) => Promise<Result>

/** What happens to running tasks. `tree` names the submitted task that this one is, or belongs to. */
export interface TaskEvents {
  start: [tree: string, task: BaseTask]
  /** @param chunkSize the bytes moved since the last update */
  update: [tree: string, task: BaseTask, chunkSize?: number]
  pause: [tree: string, task: BaseTask]
  resume: [tree: string, task: BaseTask]
  success: [tree: string, task: BaseTask]
  /** The task has stopped on request. */
  cancel: [tree: string, task: BaseTask]
  fail: [tree: string, task: BaseTask, error: TaskError]
}

export interface Tasks {
  readonly emitter: EventEmitter<TaskEvents>
  /** The submitted tasks that have not ended, in the order in which they started. */
  readonly trees: ReadonlyMap<string, BaseTask>
  readonly submit: SubmitTask
  /** The task that was submitted last, of those still running. */
  readonly getActiveTask: () => BaseTask | undefined
}

export const kTasks: InjectionKey<Tasks> = Symbol('kTasks')
export const kTaskExecutor: InjectionKey<SubmitTask> = Symbol('kTaskExecutor')
