import type { Router } from 'vue-router'

/**
 * Makes "back" close the topmost dialog or menu in place of leaving the page. With Vuetify's own feature, each dialog and menu,
 * even a closed one, delays every click on a link.
 */
export function closeOnBack(router: Router) {
  router.beforeEach(({ fullPath }) => {
    // For steps in the history, such as "back", the browser has already changed the address. After a click on a link, it has not.
    const isInHistory = fullPath === router.options.history.location
    const top = isInHistory && findTopOverlay()
    if (!top) return true
    // Send the event for Escape to the dialog. It has to bubble, as some dialogs handle Escape themselves. The context menu closes
    // on "keyup".
    for (const type of ['keydown', 'keyup']) top.dispatchEvent(new KeyboardEvent(type, { key: 'Escape', bubbles: true }))
    return false
  })
}

function findTopOverlay(): Element | undefined {
  const getLevel = (overlay: Element) => Number(getComputedStyle(overlay).zIndex)
  return [...document.querySelectorAll('.v-overlay--active:not(.v-tooltip, .v-snackbar)')].sort((a, b) => getLevel(a) - getLevel(b)).at(-1)
}
