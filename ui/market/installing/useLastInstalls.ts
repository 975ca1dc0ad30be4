import { useEventListener } from '@vueuse/core'
import { computed, watch } from 'vue'
import { TaskState } from '#shared/tasks/TaskState'
import { awaited, failures } from '../../shell/tasks/keepWindowFor.ts'
import { useTasks } from '../../shell/tasks/useTask.ts'
import { listTurns } from './takeTurn.ts'

/**
 * Who closes the window still wants what they have clicked, and only this page knows what waits. So it goes on out of sight
 * until all is there; then it closes the window, or shows it again to tell what has failed. What is paused is not waited for.
 */
export function useLastInstalls() {
  const files = useTasks(({ path }) => path === 'installInstance')
  const listFiles = (wanted: TaskState) => files.value.filter(({ state }) => state === wanted)
  const isPaused = (path: string) => listFiles(TaskState.Paused).some(({ param }) => param.instance === path)
  const pausedOthers = useTasks(({ path, state }) => path !== 'installInstance' && state === TaskState.Paused)
  const isInstalling = computed(() => listFiles(TaskState.Running).length > 0 || awaited.value > pausedOthers.value.length || !listTurns().every(isPaused))
  // The files of a modpack arrive without a page that waits for them.
  const countFailures = () => failures.value + listFiles(TaskState.Failed).length
  /** Set once the user has closed the window. */
  let failuresBefore: number | undefined

  useEventListener('beforeunload', (event) => {
    if (!isInstalling.value) return
    event.preventDefault()
    failuresBefore = countFailures()
  })
  watch(isInstalling, () => {
    if (isInstalling.value || failuresBefore === undefined) return
    void (countFailures() > failuresBefore ? window.windowController.show() : window.windowController.closeUnseen())
    failuresBefore = undefined
  })
}
