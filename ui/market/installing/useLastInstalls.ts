import { useEventListener } from '@vueuse/core'
import { computed, watch } from 'vue'
import { TaskState } from '#shared/tasks/TaskState'
import { awaited, failures } from '../../shell/tasks/keepWindowFor.ts'
import { useTasks } from '../../shell/tasks/useTask.ts'
import { listTurns } from './takeTurn.ts'

/**
 * If the user closes the window during installations, hides it until they have ended, as only this page knows of the waiting ones.
 * Then the window closes, or is shown again with the errors. Paused installations are ignored.
 */
export function useLastInstalls() {
  const files = useTasks(({ path }) => path === 'installInstance')
  const listFiles = (wanted: TaskState) => files.value.filter(({ state }) => state === wanted)
  const isPaused = (path: string) => listFiles(TaskState.Paused).some(({ param }) => param.instance === path)
  const pausedOthers = useTasks(({ path, state }) => path !== 'installInstance' && state === TaskState.Paused)
  const isInstalling = computed(() => listFiles(TaskState.Running).length > 0 || awaited.value > pausedOthers.value.length || !listTurns().every(isPaused))
  // No page waits for the files of a modpack, so their failures are counted here.
  const countFailures = () => failures.value + listFiles(TaskState.Failed).length
  /** Number of failed installations when the user closed the window. */
  let failuresBefore: number | undefined
  /** Whether the window has been hidden since then. If it was minimized, the browser first shows it for a moment. */
  let isPutAway = false

  useEventListener('beforeunload', (event) => {
    if (!isInstalling.value) return
    event.preventDefault()
    failuresBefore = countFailures()
    isPutAway = false
  })
  // Users who bring the window back no longer want to close it.
  useEventListener(document, 'visibilitychange', () => {
    if (document.hidden) isPutAway = true
    else if (isPutAway) failuresBefore = undefined
  })
  watch(isInstalling, () => {
    if (isInstalling.value || failuresBefore === undefined) return
    void (countFailures() > failuresBefore ? window.windowController.show() : window.windowController.closeUnseen())
    failuresBefore = undefined
  })
}
