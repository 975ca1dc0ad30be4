import { useEventListener } from '@vueuse/core'
import { nextTick, onScopeDispose, watch, type Ref } from 'vue'
import { useKept } from './useKept.ts'

/** Timeout, in ms, for restoring the scroll position. The content of a page may arrive in parts, and is too short until then. */
const PATIENCE = 10_000

/**
 * Keeps the scroll position of an element for each thing that it shows (see `useKept`). More content of the same thing does not change it.
 * Returns a function that scrolls to the top.
 * @param getThing returns everything that the position belongs to
 */
export function useScrollPosition(scroller: Readonly<Ref<HTMLElement | null | undefined>>, getThing: () => unknown[]) {
  const place = useKept(() => ['place', ...getThing()], 0)

  /** Id of the animation frame in which the position will be restored, if the content is still too short. */
  let next: number | undefined
  function stop() {
    if (next !== undefined) cancelAnimationFrame(next)
    next = undefined
    scroller.value?.style.removeProperty('overflow-anchor')
  }
  function goTo(wanted: number, end = Date.now() + PATIENCE) {
    next = undefined
    if (!scroller.value) return
    // Turn the browser's scroll anchoring off until the user scrolls: it would move the position when content arrives above.
    if (wanted) scroller.value.style.overflowAnchor = 'none'
    scroller.value.scrollTop = wanted
    const isThere = Math.ceil(scroller.value.scrollTop) >= wanted
    if (!isThere && Date.now() < end) next = requestAnimationFrame(() => goTo(wanted, end))
  }

  watch(
    [() => scroller.value, () => JSON.stringify(getThing())],
    () => {
      stop()
      // Wait a tick, as a virtual list first sets a position of its own for its new rows.
      void nextTick(() => goTo(place.value))
    },
    { immediate: true, flush: 'post' },
  )
  useEventListener(scroller, 'scroll', () => next === undefined && (place.value = scroller.value!.scrollTop), { passive: true })
  // Once the user scrolls, stop restoring the old position.
  useEventListener(scroller, ['wheel', 'pointerdown', 'keydown'], stop, { passive: true })
  onScopeDispose(stop)

  return function goToStart() {
    stop()
    place.value = 0
    goTo(0)
  }
}
