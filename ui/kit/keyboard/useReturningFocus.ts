import { watch, type WatchSource } from 'vue'

/** Gives the focus back to where it was, once what lay above the page is gone. */
export function useReturningFocus(isShown: WatchSource<boolean | undefined>) {
  let origin: Element | null = null
  watch(
    isShown,
    (shown) => {
      const { activeElement } = document
      if (shown) origin = activeElement
      // Who clicks somewhere else has chosen where the focus goes.
      else if (activeElement === document.body || activeElement?.closest('.v-overlay')) (origin as HTMLElement | null)?.focus()
    },
    { flush: 'sync' },
  )
}
