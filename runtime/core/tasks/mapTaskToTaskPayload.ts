/*
 * Takes a snapshot of a task and, for a group, of its descendants in the order of their start. All
 * records share the tree's id, so `id` tells them apart within it.
 */
import type { TaskError, TaskPayload } from '#shared/tasks/taskPayloads'
import type { BaseTask } from './BaseTask.ts'
import { TaskGroup } from './TaskGroup.ts'

export function mapTaskToTaskPayload(uuid: string, task: BaseTask): TaskPayload {
  return {
    id: task.id,
    path: task.path,
    param: task.param,
    uuid,
    progress: task.progress,
    total: task.total,
    to: task.to ?? '',
    from: task.from ?? '',
    state: task.state,
    isOperable: task.isOperable,
    isOffline: task.isOffline,
    time: Date.now(),
    error: task.error as TaskError | undefined,
    children: task instanceof TaskGroup ? task.children.map((child) => mapTaskToTaskPayload(uuid, child)) : [],
  }
}
