import { computed, inject } from 'vue'
import { TaskState } from '#shared/tasks/TaskState'
import { injection } from '../models/injection.ts'
import type { TaskRecord } from './createTaskRecords.ts'
import { kTaskManager } from './useTaskManager.ts'
import { useTaskName } from './useTaskName.ts'

type Filter = (task: TaskRecord) => boolean

/** The newest operation that runs, or waits to go on, and passes the filter. */
export function useTask(filter: Filter) {
  const { tasks, pause, resume } = injection(kTaskManager)
  const getName = useTaskName()
  const isUnderWay = ({ state }: TaskRecord) => state === TaskState.Running || state === TaskState.Paused
  const task = computed(() => tasks.value.find((task) => isUnderWay(task) && filter(task)))

  return {
    task,
    name: computed(() => (task.value ? getName(task.value.path, task.value.param) : '')),
    time: computed(() => task.value?.time ?? ''),
    status: computed(() => task.value?.state ?? TaskState.Idle),
    progress: computed(() => task.value?.progress ?? -1),
    total: computed(() => task.value?.total ?? -1),
    message: computed(() => task.value?.message ?? ''),
    pause: () => task.value && pause(task.value),
    resume: () => task.value && resume(task.value),
  }
}

/** The operations that pass the filter, finished ones included. */
export function useTasks(filter: Filter) {
  const { tasks } = injection(kTaskManager)
  return computed(() => tasks.value.filter(filter))
}

/** How many operations run. Windows without a task manager show none. */
export function useTaskCount() {
  const manager = inject(kTaskManager, undefined)
  const count = computed(() => manager?.tasks.value.filter(({ state }) => state === TaskState.Running).length ?? 0)
  return { count }
}
