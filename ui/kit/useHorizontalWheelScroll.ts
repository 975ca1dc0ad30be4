import { toValue, type MaybeRefOrGetter } from 'vue'

/** Lets a wheel that only turns up and down move a horizontal strip. Bind the result to the strip's `wheel` event. */
export function useHorizontalWheelScroll(element: MaybeRefOrGetter<HTMLElement | null | undefined>) {
  return (event: WheelEvent) => {
    const strip = toValue(element)
    if (!strip) return
    const before = strip.scrollLeft
    strip.scrollLeft += event.deltaY / 2
    // At its end, the wheel turns what the strip lies in.
    if (strip.scrollLeft !== before) event.preventDefault()
  }
}
