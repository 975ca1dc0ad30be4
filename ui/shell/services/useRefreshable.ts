import { computed, ref, shallowRef } from 'vue'
import { isCancelled } from '#shared/exceptions/Exception'

/**
 * Follows an action that takes its time: `refreshing` shows that it runs, `error` why the last run failed.
 * A failure is kept in `error` and not thrown: the screen that started the action shows it.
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
      // No screen has a word for it, and the whole window tells it.
      if ((failure as Error)?.name === 'MissingDialogsError') throw failure
      if (!isCancelled(failure)) error.value = failure
    } finally {
      running.value--
    }
  }

  return { refresh, refreshing: computed(() => running.value > 0), error }
}
