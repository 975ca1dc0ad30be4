/** What is written into. A select has such a field, too, but only shows its choice there. */
const TEXT = ':read-write:not([inputmode=none])'
/** Who presses these again at once wants to get on. */
const STEPS = '.v-pagination, .v-window__controls, .v-slide-group__prev, .v-slide-group__next, .v-slider'

/**
 * Who double-clicks aims once, and who holds a key presses once. By the second click something else may lie there, such as
 * the next thing to delete, or the button that undoes the first. Whoever goes on clicking after that means each click.
 * Clicks without a pointer, as keys and screen readers make them, are left alone.
 */
export function keepAim() {
  let aimed: Element | undefined
  let isStray = false
  const drop = (event: Event) => {
    event.preventDefault()
    event.stopImmediatePropagation()
  }

  addEventListener('mousedown', (event) => {
    const target = event.target as Element
    const isSame = target === aimed
    aimed = target
    isStray = event.detail === 2 && !(isSame && (target.matches(TEXT) || target.closest(STEPS)))
    if (!isStray) return
    // The browser still marks the word in a text.
    if (isSame) event.stopImmediatePropagation()
    else drop(event)
  }, { capture: true })
  addEventListener('click', (event) => event.detail === 2 && isStray && drop(event), { capture: true })
  addEventListener('keydown', (event) => event.repeat && isPress(event) && drop(event), { capture: true })
}

/** Whether a key presses what has the focus, and neither writes nor scrolls. */
function isPress({ key, target }: KeyboardEvent) {
  const element = target as Element
  const isText = element.matches(TEXT)
  if (key === 'Enter') return !isText || element.matches('input')
  return key === ' ' && !isText && element.matches('[role], button, input')
}
