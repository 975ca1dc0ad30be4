import { useEventListener } from '@vueuse/core'
import { computed, watch } from 'vue'
import { TaskState } from '#shared/tasks/TaskState'
import { useTasks } from '../../shell/tasks/useTask.ts'
import { failures, listTurns, others } from './takeTurn.ts'

/**
 * Who closes the window still wants what they have clicked, and only this page knows what waits. So it goes on out of sight
 * until all is there; then it closes the window, or shows it again to tell what has failed. What is paused is not waited for.
 */
export function useLastInstalls() {
  const paused = useTasks(({ path, state }) => path === 'installInstance' && state === TaskState.Paused)
  const isPaused = (path: string) => paused.value.some(({ param }) => param.instance === path)
  const pausedOthers = useTasks(({ path, state }) => path !== 'installInstance' && state === TaskState.Paused)
  const isInstalling = computed(() => others.value > pausedOthers.value.length || !listTurns().every(isPaused))
  /** Set once the user has closed the window. */
  let failuresBefore: number | undefined

  useEventListener('beforeunload', (event) => {
    if (!isInstalling.value) return
    event.preventDefault()
    failuresBefore = failures.value
  })
  watch(isInstalling, () => {
    if (isInstalling.value || failuresBefore === undefined) return
    void (failures.value > failuresBefore ? window.windowController.show() : window.windowController.closeUnseen())
    failuresBefore = undefined
  })
}
