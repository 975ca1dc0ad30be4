import { TaskState } from '#shared/tasks/TaskState'
import type { TaskRecord } from './createTaskRecords.ts'

/** A task with more parts than this lists the running and the failed ones first. */
const FEW = 6

/** Returns the tasks, each followed by its parts if it is expanded. */
export function listTasks(tasks: TaskRecord[], isOpen: (task: TaskRecord) => boolean): TaskRecord[] {
  return tasks.flatMap((task) => (isOpen(task) ? [task, ...listParts(task)] : [task]))
}

/** Returns the parts of a task. If there are many, running ones come first, then failed ones. */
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
