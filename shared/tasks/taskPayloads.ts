import type { TaskState } from './TaskState.ts'

/** An error that was sent to a page: the properties that all errors have, and its own ones. */
export interface TaskError {
  name: string
  message: string
  stack?: string
  [field: string]: unknown
}

/** A task with all its subtasks. */
export interface TaskPayload {
  /** Number of the task within its tree, from 0, in the order of their start. */
  id: number
  /** Names from the root task to this one, joined by dots. */
  path: string
  /** Values that fill the text of the task's name. */
  param: Record<string, unknown>
  /** Id of the tree to which the task belongs. */
  uuid: string
  progress: number
  /** Value of `progress` at the end of the task. -1 if it is not known yet. */
  total: number
  to: string
  from: string
  state: TaskState
  /** Whether the task can be paused and cancelled. */
  isOperable: boolean
  /** Whether the task waits for a network connection. */
  isOffline: boolean
  /** Time at which this record was created, in ms since 1970. */
  time: number
  error?: TaskError
  children: TaskPayload[]
}

export interface TaskAddedPayload {
  from?: string
  to?: string
  uuid: string
  id: number
  /** `id` of the task to which this subtask belongs. Absent for the root task. */
  parentId?: number
  path: string
  param: Record<string, unknown>
  isOperable: boolean
  time: number
}

/** All changes of one task since the last batch. */
export interface TaskChangedPayload {
  uuid: string
  id: number
  /** Time of the first of these changes, in ms since 1970. */
  time: number
  state?: TaskState
  error?: TaskError
  progress?: number
  total?: number
  isOffline?: boolean
  from?: string
  to?: string
  /** Number of bytes transferred since the last batch. */
  chunkSize?: number
}

/** Changes of tasks that are sent to windows together. `adds` has to be applied first. */
export interface TaskBatch {
  adds: TaskAddedPayload[]
  updates: TaskChangedPayload[]
}

export interface TaskOperation {
  type: 'pause' | 'resume' | 'cancel'
  /** Id of a tree of tasks, which is their `uuid`. */
  id: string
}
