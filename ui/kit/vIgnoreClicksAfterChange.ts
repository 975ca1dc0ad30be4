import type { ObjectDirective } from 'vue'

/** Time after a change in which clicks are ignored, in ms: users cannot react to the new state faster. */
const REACTION = 300
/** Time after a press in which clicks are ignored if the element has changed since, in ms: impatient users press twice. */
const IMPATIENCE = 1500

interface Place {
  pressedAt: number
  /** Makes the element clickable again. */
  release?: () => void
}

const places = new WeakMap<Element, Place>()

/**
 * For a button that changes its action, such as from "Install" to "Launch": `v-ignore-clicks-after-change="action"`. After a change
 * under the pointer, clicks are ignored for a moment, as they are meant for the old action, unless the pointer moves away.
 */
export const vIgnoreClicksAfterChange: ObjectDirective<HTMLElement, unknown> = {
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
    // Listen on the whole window: without pointer events, the element itself gets no `pointerleave`.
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
