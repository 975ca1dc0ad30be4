/** Part of the way to the focused element: an ancestor of it, and the index of the ancestor's child that contains the focus. */
interface Step {
  parent: Element
  index: number
}

interface Place {
  /** The dialog or menu that contains the focus. Null for the page itself. */
  layer: Element | null
  /** Ancestors of the focused element, the nearest first. */
  steps: Step[]
}

/** Delay before the focus is moved, in ms. Dialogs that open or close set the focus themselves in this time. */
const DELAY = 300
/** Number of times that `DELAY` is repeated while the focused button is disabled: many are enabled again when their action is done. */
const PATIENCE = 10
const CONTROLS = 'a[href], button:enabled, input:enabled, textarea:enabled, [tabindex]:not([tabindex="-1"])'

/**
 * Moves the focus to the nearest control when the focused element is removed or disabled. Otherwise users of the keyboard or of a screen
 * reader would start again at the top of the page. After a dialog has closed, the focus returns to where it was before.
 */
export function restoreLostFocus() {
  /** Last position of the focus in the page, then in each open dialog or menu, the topmost last. */
  let places: Place[] = [{ layer: null, steps: [{ parent: document.body, index: 0 }] }]
  let usesKeys = false
  let timer: ReturnType<typeof setTimeout> | undefined

  function restore(lost: HTMLElement, patience: number) {
    if (document.activeElement !== document.body) return
    // Try the same element first: one that was only moved within the page has lost the focus, too.
    if (isOpen(lost.closest('.v-overlay'))) lost.focus()
    if (document.activeElement === lost) return
    if (patience && lost.matches(':disabled') && lost.checkVisibility()) timer = setTimeout(restore, DELAY, lost, patience - 1)
    else findNearest(places.filter(({ layer }) => isOpen(layer)).reverse())?.focus()
  }

  document.addEventListener('keydown', () => (usesKeys = true), { capture: true })
  document.addEventListener('pointerdown', () => (usesKeys = false), { capture: true })
  document.addEventListener('focusin', ({ target }) => (places = enter(places, target as Element)))
  document.addEventListener('focusout', ({ target, relatedTarget }) => {
    clearTimeout(timer)
    if (!relatedTarget && usesKeys) timer = setTimeout(restore, DELAY, target, PATIENCE)
  })
}

const isOpen = (layer: Element | null) => !layer || layer.matches('.v-overlay--active')

function enter(places: Place[], element: Element): Place[] {
  const layer = element.closest('.v-overlay')
  const known = places.findIndex((place) => place.layer === layer)
  return [...places.slice(0, known < 0 ? undefined : known), { layer, steps: getSteps(element, layer) }]
}

function getSteps(element: Element, layer: Element | null): Step[] {
  const parent = element === layer ? null : element.parentElement
  return parent ? [{ parent, index: [...parent.children].indexOf(element) }, ...getSteps(parent, layer)] : []
}

function findNearest(places: Place[]): HTMLElement | undefined {
  for (const { parent, index } of places.flatMap(({ steps }) => steps)) {
    const controls = [...parent.querySelectorAll<HTMLElement>(CONTROLS)].filter((control) => control.checkVisibility() && !control.closest('[inert]'))
    const successor = parent.children[index] ?? parent.lastElementChild
    const nearest = controls.find((control) => successor?.contains(control)) ?? controls[0]
    if (nearest) return nearest
  }
}
