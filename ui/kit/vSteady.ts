import type { ObjectDirective } from 'vue'

/** Long enough to see that something else is there now, in milliseconds. */
const MOMENT = 1000
const timers = new WeakMap<Element, ReturnType<typeof setTimeout>>()

/**
 * For what offers something else in the same place once it has been pressed: `v-steady="offer"`. Who presses again, as
 * nothing seems to happen, does not mean what has just come under the pointer. So that takes no click for a moment.
 */
export const vSteady: ObjectDirective<HTMLElement, unknown> = {
  updated(element, { value, oldValue }) {
    if (value === oldValue || !element.matches(':hover')) return
    element.style.pointerEvents = 'none'
    clearTimeout(timers.get(element))
    timers.set(element, setTimeout(() => (element.style.pointerEvents = ''), MOMENT))
  },
}
