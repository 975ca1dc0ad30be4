import { useEventListener } from '@vueuse/core'
import { nextTick, onScopeDispose, watch, type Ref } from 'vue'
import { useKept } from './useKept.ts'

/** What a page shows may arrive bit by bit. So long, in milliseconds, it has for it. */
const PATIENCE = 10_000

/**
 * Keeps how far something is scrolled, for each thing that it shows (see `useKept`). More of the same thing moves nothing.
 * The returned function scrolls to the top, for users who are led to something there.
 *
 * @param getThing names what is shown, and all that it belongs to
 */
export function usePlace(scroller: Readonly<Ref<HTMLElement | null | undefined>>, getThing: () => unknown[]) {
  const place = useKept(() => ['place', ...getThing()], 0)

  /** The next try to get there. */
  let next: number | undefined
  function stop() {
    if (next !== undefined) cancelAnimationFrame(next)
    next = undefined
    scroller.value?.style.removeProperty('overflow-anchor')
  }
  function goTo(wanted: number, end = Date.now() + PATIENCE) {
    next = undefined
    if (!scroller.value) return
    // A text that arrives pushes down what stood below it, and the browser would follow that.
    if (wanted) scroller.value.style.overflowAnchor = 'none'
    scroller.value.scrollTop = wanted
    const isThere = Math.ceil(scroller.value.scrollTop) >= wanted
    if (!isThere && Date.now() < end) next = requestAnimationFrame(() => goTo(wanted, end))
  }

  watch(
    [() => scroller.value, () => JSON.stringify(getThing())],
    () => {
      stop()
      // A list that draws only the rows in view has a place of its own for the new ones, and puts it there first.
      void nextTick(() => goTo(place.value))
    },
    { immediate: true, flush: 'post' },
  )
  useEventListener(scroller, 'scroll', () => next === undefined && (place.value = scroller.value!.scrollTop), { passive: true })
  // From then on, the player says where to go.
  useEventListener(scroller, ['wheel', 'pointerdown', 'keydown'], stop, { passive: true })
  onScopeDispose(stop)

  return function goToStart() {
    stop()
    place.value = 0
    goTo(0)
  }
}
