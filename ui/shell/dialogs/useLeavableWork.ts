import { until } from '@vueuse/core'
import { ref, type Ref } from 'vue'
import { isCancelled } from '#shared/exceptions/Exception'
import { useLocaleError } from '../notifications/useLocaleError.ts'
import { useNotifier } from '../notifications/useNotifier.ts'

/**
 * For a dialog with work that may take hours. The user can close the dialog meanwhile, and do the same with another instance.
 * @param getTitle title of the notification about the result
 */
export function useLeavableWork({ isShown, hide }: { isShown: Ref<boolean>; hide: () => void }, getTitle: () => string) {
  const describe = useLocaleError()
  const { notify } = useNotifier()
  const canLeave = ref(false)

  async function tellEnd(work: Promise<unknown>, name: string) {
    try {
      await work
      notify({ level: 'success', title: getTitle(), body: name })
    } catch (error) {
      if (!isCancelled(error)) notify({ level: 'error', title: getTitle(), body: `${name}: ${describe(error)}` })
    }
  }

  /** If the user closes the dialog before the work has ended, a notification reports the result. */
  async function follow(work: Promise<unknown>, name: string) {
    canLeave.value = true
    try {
      const hasLeft = await Promise.race([
        work.then(() => false),
        until(isShown)
          .toBe(false)
          .then(() => true),
      ])
      if (hasLeft) void tellEnd(work, name)
      else hide()
    } finally {
      canLeave.value = false
    }
  }

  return { canLeave, follow }
}
