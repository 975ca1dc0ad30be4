import { onMounted, onUnmounted, type InjectionKey } from 'vue'
import type { TaskBatch } from '#shared/tasks/taskPayloads'
import { joinPerFrame } from '../util/joinPerFrame.ts'
import { createTaskRecords, type TaskRecord } from './createTaskRecords.ts'

type TaskManager = ReturnType<typeof useTaskManager>
export const kTaskManager: InjectionKey<TaskManager> = Symbol('TASK_MANAGER')

/** The tasks of the main process. Pausing, resuming and cancelling affect a task with all its parts. */
export function useTaskManager() {
  const monitor = window.taskMonitor
  const { tasks, throughput, load, apply, clear } = createTaskRecords()

  let loaded: Promise<void>
  const applyLater = joinPerFrame<TaskBatch>((batches) => batches.forEach(apply))
  // Updates can arrive before the list of running tasks, and then have to wait for it.
  const onUpdate = (batch: TaskBatch) => void loaded.then(() => applyLater(batch))

  onMounted(() => {
    monitor.on('task-update', onUpdate)
    loaded = monitor.subscribe().then(load)
  })
  onUnmounted(() => {
    monitor.removeListener('task-update', onUpdate)
    void monitor.unsubscribe()
  })

  return {
    tasks,
    throughput,
    clear,
    pause: ({ taskId }: TaskRecord) => monitor.pause(taskId),
    resume: ({ taskId }: TaskRecord) => monitor.resume(taskId),
    cancel: ({ taskId }: TaskRecord) => monitor.cancel(taskId),
  }
}
