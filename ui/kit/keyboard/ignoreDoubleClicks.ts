/** Selector for text fields. A <VSelect> contains an input, too, but the user cannot type there. */
const TEXT = ':read-write:not([inputmode=none])'
/** Selector for controls that are clicked quickly in a row, such as "next page". Mark others of this kind with `data-steps`. */
const STEPS = '[data-steps], .v-pagination, .v-window__controls, .v-slide-group__prev, .v-slide-group__next, .v-slider, .v-data-table__th--sortable'

/** Time of a mouse press, in ms since 1970, and its position on the screen, in pixels. */
type Press = Record<'time' | 'x' | 'y', number>

/**
 * Ignores the second click of a double click, and the repeated presses of a held key. By then, another button may be in that place,
 * such as one that deletes the next item. A third click counts again. Clicks by keyboard or screen reader always count.
 */
export function ignoreDoubleClicks() {
  let aimed: Element | undefined
  let isSame = false
  // Last press in another window, which may have opened this one. Browsers count the clicks of each window separately.
  let pressedElsewhere: Press | undefined
  let isSecondHere = false
  const presses = new BroadcastChannel('press')
  presses.onmessage = ({ data }) => (pressedElsewhere = data)

  const isStray = ({ detail }: MouseEvent) => (detail === 2 || (detail === 1 && isSecondHere)) && !(isSame && (aimed?.matches(TEXT) || aimed?.closest(STEPS)))
  const drop = (event: Event) => {
    event.preventDefault()
    event.stopImmediatePropagation()
  }

  // Not `mousedown`: that event is missing when another listener, such as the tour's, cancels `pointerdown`.
  addEventListener(
    'pointerdown',
    (event) => {
      const target = event.target as Element
      isSame = target === aimed
      aimed = target
      const press = { time: performance.timeOrigin + event.timeStamp, x: event.screenX, y: event.screenY }
      isSecondHere = isDoubleClick(pressedElsewhere, press)
      presses.postMessage(press)
    },
    { capture: true },
  )
  addEventListener(
    'mousedown',
    (event) => {
      if (!isStray(event)) return
      // A double click on the same element keeps the browser's default action: it selects a word.
      if (isSame) event.stopImmediatePropagation()
      else drop(event)
    },
    { capture: true },
  )
  addEventListener('click', (event) => isStray(event) && drop(event), { capture: true })
  addEventListener('keydown', (event) => event.repeat && isPress(event) && drop(event), { capture: true })
}

/**
 * Whether two presses in different windows are a double click. The second may seem earlier, since the clocks of windows differ after
 * the computer has slept.
 */
const isDoubleClick = (first: Press | undefined, second: Press) =>
  !!first && Math.abs(second.time - first.time) < 500 && Math.hypot(second.x - first.x, second.y - first.y) < 5

/** Whether a key activates the focused element, and does not type or scroll. */
function isPress({ key, target }: KeyboardEvent) {
  const element = target as Element
  const isText = element.matches(TEXT)
  if (key === 'Enter') return !isText || element.matches('input')
  return key === ' ' && !isText && element.matches('[role], button, input')
}
