import { computed, inject } from 'vue'
import { TaskState } from '#shared/tasks/TaskState'
import { injection } from '../models/injection.ts'
import type { TaskRecord } from './createTaskRecords.ts'
import { kTaskManager } from './useTaskManager.ts'
import { useTaskName } from './useTaskName.ts'

type Filter = (task: TaskRecord) => boolean

/** The newest running task that passes the filter, or else the newest paused one. `pause` and `resume` affect all tasks that pass. */
export function useTask(filter: Filter) {
  const { tasks, pause, resume } = injection(kTaskManager)
  const getName = useTaskName()
  const list = (state: TaskState) => tasks.value.filter((task) => task.state === state && filter(task))
  const task = computed(() => list(TaskState.Running)[0] ?? list(TaskState.Paused)[0])

  return {
    task,
    name: computed(() => (task.value ? getName(task.value.path, task.value.param) : '')),
    time: computed(() => task.value?.time ?? ''),
    status: computed(() => task.value?.state ?? TaskState.Idle),
    progress: computed(() => task.value?.progress ?? -1),
    total: computed(() => task.value?.total ?? -1),
    message: computed(() => task.value?.message ?? ''),
    isOffline: computed(() => task.value?.state === TaskState.Running && task.value.isOffline),
    pause: () => list(TaskState.Running).forEach(pause),
    resume: () => list(TaskState.Paused).forEach(resume),
  }
}

/** All tasks that pass the filter, including finished ones. */
export function useTasks(filter: Filter) {
  const { tasks } = injection(kTaskManager)
  return computed(() => tasks.value.filter(filter))
}

/** Number of running tasks. 0 in windows without a task manager. */
export function useTaskCount() {
  const manager = inject(kTaskManager, undefined)
  const count = computed(() => manager?.tasks.value.filter(({ state }) => state === TaskState.Running).length ?? 0)
  return { count }
}
