import { TaskState } from '#shared/tasks/TaskState'
import type { TaskRecord } from './createTaskRecords.ts'

/** So many parts of an operation are seen at a glance. */
const FEW = 6

/** The operations, each followed by its parts if it is open. */
export function listTasks(tasks: TaskRecord[], isOpen: (task: TaskRecord) => boolean): TaskRecord[] {
  return tasks.flatMap((task) => (isOpen(task) ? [task, ...listParts(task)] : [task]))
}

/** Where there are many parts, those that run come first, then those that failed. */
function listParts({ childCount, rawChildren }: TaskRecord): TaskRecord[] {
  if (childCount <= FEW) return [...rawChildren]
  const running: TaskRecord[] = []
  const failed: TaskRecord[] = []
  const others: TaskRecord[] = []
  for (const task of rawChildren) {
    if (task.state === TaskState.Running) running.push(task)
    else if (task.state === TaskState.Failed) failed.push(task)
    else others.push(task)
  }
  return [...running, ...failed, ...others]
}
