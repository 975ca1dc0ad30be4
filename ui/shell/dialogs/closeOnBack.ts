import type { Router } from 'vue-router'

/**
 * The way back closes what lies above the page, as Escape does, and leaves the page as it is. The kit offers the same, but
 * then each of its menus and dialogs, open or not, holds up every click on a link for a moment.
 */
export function closeOnBack(router: Router) {
  router.beforeEach(({ fullPath }) => {
    // Only there does the address change first.
    const isInHistory = fullPath === router.options.history.location
    if (!isInHistory || !document.querySelector('.v-overlay--active:not(.v-tooltip, .v-snackbar)')) return true
    window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))
    return false
  })
}
