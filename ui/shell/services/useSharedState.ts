import { useEventListener } from '@vueuse/core'
import { nextTick, reactive, ref, shallowReactive, shallowRef, watchSyncEffect } from 'vue'
import type { SharedState, StateClass } from '#shared/state/StateClass'

interface Options {
  /**
   * Observes the state's own members alone, not what lies in them. For large lists: the state class must then replace a
   * list, and each record in it, instead of changing it.
   */
  shallow?: boolean
}

/**
 * Follows a state of the main process. Its record changes when the main process says so: to change it, call one of its
 * mutations, and see the effect as soon as every window does.
 *
 * Call it while a component is set up.
 *
 * @param fetch asks a service for the state, or answers with nothing when there is nothing to follow. It runs again when
 *   a reactive value changes that it read before its first `await`; what the older run brings is then dropped.
 * @param State repeats the main process's mutations on the page's copy
 */
export function useSharedState<State extends object>(
  fetch: () => Promise<SharedState<State> | undefined>,
  State: StateClass<State>,
  { shallow = false }: Options = {},
) {
  const state = shallowRef<SharedState<State>>()
  const isValidating = ref(false)
  const error = shallowRef<unknown>()
  const tries = ref(0)

  // At once: nobody may take the old state for what is asked for now.
  watchSyncEffect(async (onCleanup) => {
    void tries.value // Another try is another run.
    const run = new AbortController()
    const { signal } = run
    onCleanup(() => run.abort())
    isValidating.value = true
    error.value = undefined
    state.value = undefined

    try {
      const mirror = await fetch()
      if (signal.aborted || !mirror) return
      const record = (shallow ? shallowReactive(mirror) : reactive(mirror)) as SharedState<State>
      follow(mirror, signal, {
        onMutation: (name, payload) => (State.prototype as any)[name]?.call(record, payload),
        onValidating: (count) => (isValidating.value = count > 0),
        // The page turns away first from what is gone.
        onEnded: () => void nextTick(() => signal.aborted || tries.value++),
      })
      state.value = record
    } catch (failure) {
      if (!signal.aborted) error.value = failure
    } finally {
      if (!signal.aborted) isValidating.value = false
    }
  })

  /** Asks the main process to look again at what the state stands for, or for the state itself when that had failed. */
  function revalidate() {
    if (isValidating.value) return
    if (error.value) tries.value++
    else void state.value?.revalidate()
  }
  // What the state stands for may have changed while the user was elsewhere.
  useEventListener(document, 'visibilitychange', revalidate)
  useEventListener(window, 'focus', revalidate)

  return { state, isValidating, error, revalidate }
}

interface Listeners {
  onMutation(name: string, payload: unknown): void
  /** Hears how many operations the main process runs on the state. */
  onValidating(count: number): void
  /** Hears that no change will come any more. */
  onEnded(): void
}

function follow(mirror: SharedState<any>, signal: AbortSignal, { onMutation, onValidating, onEnded }: Listeners) {
  mirror.subscribeAll(onMutation)
  mirror.subscribe('state-validating', onValidating)
  mirror.subscribe('ended', onEnded)
  signal.addEventListener('abort', () => {
    mirror.unsubscribeAll(onMutation)
    mirror.unsubscribe('state-validating', onValidating)
    mirror.unsubscribe('ended', onEnded)
  })
}
