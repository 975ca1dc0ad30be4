import { computed, inject, ref, watch, type Ref } from 'vue'
import { TaskState } from '#shared/tasks/TaskState'
import { kTaskManager } from '../../shell/tasks/useTaskManager.ts'

/** Delay before an empty list of files is trusted, in ms: `isReading` becomes true a little after the list has arrived. */
const EMPTY_DELAY = 500

/**
 * Whether the instance's files of one kind are known. An empty list is trusted only when nothing is being read or installed: the files of a
 * modpack appear all at once, at the end.
 * @param getCount returns the number of files found so far, or nothing if the folder has not been read yet
 */
export function useIsKnown(path: Ref<string>, getCount: () => number | undefined, isReading: Ref<boolean>) {
  const manager = inject(kTaskManager, undefined)
  const isUnderWay = (state: TaskState) => state === TaskState.Running || state === TaskState.Paused
  const isInstalling = computed(() =>
    manager?.tasks.value.some((task) => task.path === 'installInstance' && task.param.instance === path.value && isUnderWay(task.state)),
  )
  const isEmpty = ref(false)
  watch(
    () => getCount() === 0 && !isReading.value && !isInstalling.value,
    (seemsEmpty, _, onCleanup) => {
      isEmpty.value = false
      const timer = seemsEmpty ? setTimeout(() => (isEmpty.value = true), EMPTY_DELAY) : undefined
      onCleanup(() => clearTimeout(timer))
    },
    { immediate: true, flush: 'sync' },
  )
  return computed(() => !!getCount() || isEmpty.value)
}
