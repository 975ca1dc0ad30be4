import type { EventEmitter } from 'node:events'
import type { TaskError } from '#shared/tasks/taskPayloads'
import type { InjectionKey } from '../registry/ObjectFactory.ts'
import type { BaseTask } from './BaseTask.ts'

/** Runs a task, and shows it to the user. */
export type SubmitTask = <Result>(root: BaseTask<Result>) => Promise<Result>

/** Events of running tasks. `tree` is the id of the submitted task, which is this one or one of its parents. */
export interface TaskEvents {
  start: [tree: string, task: BaseTask]
  /** @param chunkSize number of bytes since the last update */
  update: [tree: string, task: BaseTask, chunkSize?: number]
  pause: [tree: string, task: BaseTask]
  resume: [tree: string, task: BaseTask]
  success: [tree: string, task: BaseTask]
  /** The task was cancelled and has stopped. */
  cancel: [tree: string, task: BaseTask]
  fail: [tree: string, task: BaseTask, error: TaskError]
}

export interface Tasks {
  readonly emitter: EventEmitter<TaskEvents>
  /** Submitted tasks that have not ended, by id, in the order of their start. */
  readonly trees: ReadonlyMap<string, BaseTask>
  readonly submit: SubmitTask
  /** The running task that was submitted last. */
  readonly getActiveTask: () => BaseTask | undefined
}

export const kTasks: InjectionKey<Tasks> = Symbol('kTasks')
export const kTaskExecutor: InjectionKey<SubmitTask> = Symbol('kTaskExecutor')
