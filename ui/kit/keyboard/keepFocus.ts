/** An element on the way from what has the focus to the page, and which of its children leads there. */
interface Step {
  parent: Element
  index: number
}

/** The place of the focus in the page, or in a dialog or menu above it. */
interface Place {
  layer: Element | null
  steps: Step[]
}

/** What closes or opens then gives the focus to something itself. */
const DELAY = 300
/** So many times longer, a button that is switched off may come back, since it only waits until something is done. */
const PATIENCE = 10
const CONTROLS = 'a[href], button:enabled, input:enabled, textarea:enabled, [tabindex]:not([tabindex="-1"])'

/**
 * What has the focus may go away, or be switched off. Whoever works with keys, or hears the page, would then be nowhere: so
 * what stands in its place gets the focus, or else what is nearest. After a dialog, that is where the focus was before it.
 */
export function keepFocus() {
  /** The lowest stands first. */
  let places: Place[] = [{ layer: null, steps: [{ parent: document.body, index: 0 }] }]
  let usesKeys = false
  let timer: ReturnType<typeof setTimeout> | undefined

  function restore(lost: HTMLElement, patience: number) {
    if (document.activeElement !== document.body) return
    // A row may only have moved in its list.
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
