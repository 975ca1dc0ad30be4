import { computed, ref, shallowRef } from 'vue'
import { isCancelled } from '#shared/exceptions/Exception'

/**
 * Wraps an action for a component that shows its state: `refreshing` tells whether the action is running, and `error` why the last
 * run failed. So failures are not thrown.
 */
export function useRefreshable<Args extends unknown[]>(action: (...args: Args) => Promise<unknown>) {
  const running = ref(0)
  const error = shallowRef<unknown>()

  async function refresh(...args: Args) {
    running.value++
    error.value = undefined
    try {
      await action(...args)
    } catch (failure) {
      // Do not keep this error here: `useMissingDialogsNotifier` explains it for all pages.
      if ((failure as Error)?.name === 'MissingDialogsError') throw failure
      if (!isCancelled(failure)) error.value = failure
    } finally {
      running.value--
    }
  }

  return { refresh, refreshing: computed(() => running.value > 0), error }
}
