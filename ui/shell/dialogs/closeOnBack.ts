import type { Router } from 'vue-router'

/**
 * The way back closes what lies above the page, as Escape does, and leaves the page as it is. The kit offers the same, but
 * then each of its menus and dialogs, open or not, holds up every click on a link for a moment.
 */
export function closeOnBack(router: Router) {
  router.beforeEach(({ fullPath }) => {
    // Only there does the address change first.
    const isInHistory = fullPath === router.options.history.location
    const top = isInHistory && findTopOverlay()
    if (!top) return true
    // From there it also reaches a dialog that decides for itself how it closes. The menu of an entry waits for the key's end.
    for (const type of ['keydown', 'keyup']) top.dispatchEvent(new KeyboardEvent(type, { key: 'Escape', bubbles: true }))
    return false
  })
}

function findTopOverlay(): Element | undefined {
  const getLevel = (overlay: Element) => Number(getComputedStyle(overlay).zIndex)
  return [...document.querySelectorAll('.v-overlay--active:not(.v-tooltip, .v-snackbar)')].sort((a, b) => getLevel(a) - getLevel(b)).at(-1)
}
