import type { ObjectDirective } from 'vue'

/** Nobody sees a change and answers it sooner, in milliseconds. */
const REACTION = 300
/** So long after a press, another one may come, as nothing seems to have happened. */
const IMPATIENCE = 1500

interface Place {
  pressedAt: number
  /** Lets it take clicks again. */
  release?: () => void
}

const places = new WeakMap<Element, Place>()

/**
 * For what offers something else in the same place after a while: `v-steady="offer"`. Who presses what has just changed under
 * the pointer means what was there, so it takes no click for a moment. Who comes back to it has seen what it is now.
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
    place.release?.()
    element.style.pointerEvents = 'none'
    const timer = setTimeout(() => place.release!(), Math.max(REACTION, place.pressedAt + IMPATIENCE - performance.now()))
    // The element itself hears of no pointer now.
    const leave = ({ clientX: x, clientY: y }: PointerEvent) => {
      const { left, right, top, bottom } = element.getBoundingClientRect()
      if (x < left || x > right || y < top || y > bottom) place.release!()
    }
    addEventListener('pointermove', leave, { capture: true })
    place.release = () => {
      element.style.pointerEvents = ''
      clearTimeout(timer)
      removeEventListener('pointermove', leave, { capture: true })
    }
  },
  unmounted: (element) => places.get(element)?.release?.(),
}
