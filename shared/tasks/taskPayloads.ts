import type { TaskState } from './TaskState.ts'

/** An error as it crosses to a page: its own fields and what every error has. */
export interface TaskError {
  name: string
  message: string
  stack?: string
  [field: string]: unknown
}

/** A task and all tasks below it. */
export interface TaskPayload {
  /** Counts the tasks of a tree from 0, in the order in which they started. */
  id: number
  /** The names from the root down to the task, joined by dots. */
  path: string
  /** The named arguments of the message that the task's name stands for. */
  param: Record<string, unknown>
  /** The tree that the task belongs to. */
  uuid: string
  progress: number
  /** -1 until it is known. */
  total: number
  to: string
  from: string
  state: TaskState
  /** Whether it can be paused and cancelled. */
  isOperable: boolean
  /** Whether it waits for the network. */
  isOffline: boolean
  /** When this record was made, in milliseconds since 1970. */
  time: number
  error?: TaskError
  children: TaskPayload[]
}

/** A task that started. */
export interface TaskAddedPayload {
  from?: string
  to?: string
  uuid: string
  id: number
  /** Absent for the root of a tree. */
  parentId?: number
  path: string
  param: Record<string, unknown>
  isOperable: boolean
  time: number
}

/** Everything that changed of one task since the last batch. */
export interface TaskChangedPayload {
  uuid: string
  id: number
  /** When the first of these changes happened. */
  time: number
  state?: TaskState
  error?: TaskError
  progress?: number
  total?: number
  isOffline?: boolean
  from?: string
  to?: string
  /** How many bytes moved meanwhile. */
  chunkSize?: number
}

/** What windows hear of tasks, twice a second at most. Apply `adds` first. */
export interface TaskBatch {
  adds: TaskAddedPayload[]
  updates: TaskChangedPayload[]
}

export interface TaskOperation {
  type: 'pause' | 'resume' | 'cancel'
  /** The id of a tree: its `uuid`. */
  id: string
}
