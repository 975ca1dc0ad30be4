/** What is written into. A select has such a field, too, but only shows its choice there. */
const TEXT = ':read-write:not([inputmode=none])'
/** Who presses these again at once wants to get on. Those of the pages that no class tells bear `data-steps`. */
const STEPS = '[data-steps], .v-pagination, .v-window__controls, .v-slide-group__prev, .v-slide-group__next, .v-slider, .v-data-table__th--sortable'

/** When the pointer was pressed, in milliseconds, and where on the screen. */
type Press = Record<'time' | 'x' | 'y', number>

/**
 * Who double-clicks aims once, and who holds a key presses once. By the second click something else may lie there, such as
 * the next thing to delete, or the button that undoes the first. Whoever goes on clicking after that means each click.
 * Clicks without a pointer, as keys and screen readers make them, are left alone.
 */
export function keepAim() {
  let aimed: Element | undefined
  let isSame = false
  // The first click may have brought this window forward, under the pointer. Browsers count the clicks of each window by itself.
  let pressedElsewhere: Press | undefined
  let isSecondHere = false
  const presses = new BroadcastChannel('press')
  presses.onmessage = ({ data }) => (pressedElsewhere = data)

  const isStray = ({ detail }: MouseEvent) => (detail === 2 || (detail === 1 && isSecondHere)) && !(isSame && (aimed?.matches(TEXT) || aimed?.closest(STEPS)))
  const drop = (event: Event) => {
    event.preventDefault()
    event.stopImmediatePropagation()
  }

  // Who takes this event for themselves, as the tour does, gets a click without a `mousedown`.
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
      // The browser still marks the word in a text.
      if (isSame) event.stopImmediatePropagation()
      else drop(event)
    },
    { capture: true },
  )
  addEventListener('click', (event) => isStray(event) && drop(event), { capture: true })
  addEventListener('keydown', (event) => event.repeat && isPress(event) && drop(event), { capture: true })
}

/**
 * Whether a browser would take both for a double click, were they in one window. Once the machine has slept, the clock of an
 * older window is behind that of a newer one.
 */
const isDoubleClick = (first: Press | undefined, second: Press) =>
  !!first && Math.abs(second.time - first.time) < 500 && Math.hypot(second.x - first.x, second.y - first.y) < 5

/** Whether a key presses what has the focus, and neither writes nor scrolls. */
function isPress({ key, target }: KeyboardEvent) {
  const element = target as Element
  const isText = element.matches(TEXT)
  if (key === 'Enter') return !isText || element.matches('input')
  return key === ' ' && !isText && element.matches('[role], button, input')
}
