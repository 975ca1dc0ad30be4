import { toValue, type MaybeRefOrGetter } from 'vue'

/** Scrolls a horizontal strip with the vertical wheel. Bind the result to the strip's `wheel` event. */
export function useHorizontalWheelScroll(element: MaybeRefOrGetter<HTMLElement | null | undefined>) {
  return (event: WheelEvent) => {
    const strip = toValue(element)
    if (!strip) return
    const before = strip.scrollLeft
    strip.scrollLeft += event.deltaY / 2
    // At the end of the strip, the wheel scrolls the page around it.
    if (strip.scrollLeft !== before) event.preventDefault()
  }
}
