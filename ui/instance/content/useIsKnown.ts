import { computed, inject, ref, watch, type Ref } from 'vue'
import { TaskState } from '#shared/tasks/TaskState'
import { kTaskManager } from '../../shell/tasks/useTaskManager.ts'

/** Word that files are being read comes a little after the list of those that are known, in milliseconds. */
const WORD = 500

/**
 * Whether it is known what a game has of one kind. That there is nothing is only known once nothing is read or installed any
 * more: the files of a modpack appear all at once, at the end.
 *
 * @param getCount how many there are, as far as one can see. Nothing while nobody has looked.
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
      const timer = seemsEmpty ? setTimeout(() => (isEmpty.value = true), WORD) : undefined
      onCleanup(() => clearTimeout(timer))
    },
    { immediate: true, flush: 'sync' },
  )
  return computed(() => !!getCount() || isEmpty.value)
}
