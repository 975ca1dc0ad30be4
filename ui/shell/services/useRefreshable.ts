import { computed, ref, shallowRef } from 'vue'
import { isCancelled } from '#shared/exceptions/Exception'

/** `refreshing` tells whether the action is running, `error` why the last run failed. Failures are not thrown, as the component shows `error`. */
export function useRefreshable<Args extends unknown[]>(action: (...args: Args) => Promise<unknown>) {
  const running = ref(0)
  const error = shallowRef<unknown>()

  async function refresh(...args: Args) {
    running.value++
    error.value = undefined
    try {
      await action(...args)
    } catch (failure) {
      // `useMissingDialogsNotifier` explains this error for all pages.
      if ((failure as Error)?.name === 'MissingDialogsError') throw failure
      if (!isCancelled(failure)) error.value = failure
    } finally {
      running.value--
    }
  }

  return { refresh, refreshing: computed(() => running.value > 0), error }
}
