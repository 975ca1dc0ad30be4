import { watch, type WatchSource } from 'vue'

/** Returns the focus to the element that had it before a dialog opened. */
export function useReturningFocus(isShown: WatchSource<boolean | undefined>) {
  let origin: Element | null = null
  watch(
    isShown,
    (shown) => {
      const { activeElement } = document
      if (shown) origin = activeElement
      // If the user has clicked another control, that one keeps the focus.
      else if (activeElement === document.body || activeElement?.closest('.v-overlay')) (origin as HTMLElement | null)?.focus()
    },
    { flush: 'sync' },
  )
}
