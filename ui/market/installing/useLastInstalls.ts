import { useEventListener } from '@vueuse/core'
import { watch } from 'vue'
import { TaskState } from '#shared/tasks/TaskState'
import { useTasks } from '../../shell/tasks/useTask.ts'
import { turns } from './takeTurn.ts'

/**
 * Who closes the window still wants what they have clicked, and only this page knows what waits. So it goes on out of sight
 * until all is there; then it closes the window, or shows it again to tell what has failed. What is paused is not waited for.
 */
export function useLastInstalls() {
  const paused = useTasks(({ path, state }) => path === 'installInstance' && state === TaskState.Paused)
  let failedBefore: number | undefined

  useEventListener('beforeunload', (event) => {
    if (!turns.open || paused.value.length) return
    event.preventDefault()
    failedBefore = turns.failed
  })
  watch(
    () => turns.open,
    (open) => {
      if (open || failedBefore === undefined) return
      void (turns.failed > failedBefore ? window.windowController.show() : window.windowController.closeUnseen())
      failedBefore = undefined
    },
  )
}
