import { useEventListener } from '@vueuse/core'
import { nextTick, reactive, ref, shallowReactive, shallowRef, watchSyncEffect } from 'vue'
import type { SharedState, StateClass } from '#shared/state/StateClass'

interface Options {
  /**
   * Whether Vue observes only the fields of the state, not their content. Faster for large lists, but the state class then has to
   * replace a list, and each record in it, in place of changing it.
   */
  shallow?: boolean
}

/**
 * Keeps a copy of a state of the main process up to date. Mutations that a page calls on the copy go to the main process, and change the
 * copies of all windows once it has applied them.
 *
 * To be called during the setup of a component.
 * @param fetch requests the state from a service, or returns nothing if there is no state. It runs again when a reactive value changes that
 *   it has read before its first `await`. The result of the older run is then ignored.
 * @param State applies the mutations of the main process to the copy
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

  // The watcher is synchronous, so that no component can read the old state after `fetch` has to run again.
  watchSyncEffect(async (onCleanup) => {
    void tries.value // `revalidate` starts another run by changing `tries`.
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
        // Wait a tick before requesting the new state, as the page may first select another one.
        onEnded: () => void nextTick(() => signal.aborted || tries.value++),
      })
      state.value = record
    } catch (failure) {
      if (!signal.aborted) error.value = failure
    } finally {
      if (!signal.aborted) isValidating.value = false
    }
  })

  /** Asks the main process to refresh the state, or requests the state again if that has failed. */
  function revalidate() {
    if (isValidating.value) return
    if (error.value) tries.value++
    else void state.value?.revalidate()
  }
  // Refresh the state when the user comes back to the window, as files may have changed meanwhile.
  useEventListener(document, 'visibilitychange', revalidate)
  useEventListener(window, 'focus', revalidate)

  return { state, isValidating, error, revalidate }
}

interface Listeners {
  onMutation(name: string, payload: unknown): void
  /** Called with the number of operations that the main process is running on the state. */
  onValidating(count: number): void
  /** Called when the main process no longer updates the state. */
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
