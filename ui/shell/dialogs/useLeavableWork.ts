import { until } from '@vueuse/core'
import { ref, type Ref } from 'vue'
import { isCancelled } from '#shared/exceptions/Exception'
import { useLocaleError } from '../notifications/useLocaleError.ts'
import { useNotifier } from '../notifications/useNotifier.ts'

/**
 * For a dialog whose work may take hours: nobody has to stay for it, and the same can be done with another game meanwhile.
 * @param getTitle what the work is called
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

  /** Ends with the work, and then hides the dialog; or when the player leaves, who is told the end. */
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
