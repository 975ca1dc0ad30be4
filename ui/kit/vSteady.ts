import type { ObjectDirective } from 'vue'

/** Nobody sees a change and answers it sooner, in milliseconds. */
const REACTION = 300
/** So long after a press, another one may come, as nothing seems to have happened. */
const IMPATIENCE = 1500

interface Place {
  pressedAt: number
  timer?: ReturnType<typeof setTimeout>
}

const places = new WeakMap<Element, Place>()

/**
 * For what offers something else in the same place after a while: `v-steady="offer"`. Who presses what has just changed under
 * the pointer means what was there, so it takes no click for a moment.
 */
export const vSteady: ObjectDirective<HTMLElement, unknown> = {
  mounted(element) {
    const place: Place = { pressedAt: -Infinity }
    places.set(element, place)
    element.addEventListener('pointerdown', () => (place.pressedAt = performance.now()))
  },
  updated(element, { value, oldValue }) {
    if (value === oldValue || !element.matches(':hover')) return
    const place = places.get(element)!
    element.style.pointerEvents = 'none'
    clearTimeout(place.timer)
    place.timer = setTimeout(() => (element.style.pointerEvents = ''), Math.max(REACTION, place.pressedAt + IMPATIENCE - performance.now()))
  },
}
