let count = 0

/** Labels each dialog with its title, which Vuetify does not do. Screen readers then read the title when the dialog opens. */
export const nameDialogs = () =>
  document.addEventListener('focusin', ({ target }) => {
    const dialog = (target as Element).closest('[role=dialog]:not([aria-label])')
    const title = dialog?.querySelector('.v-card-title')
    if (!title) return
    title.id ||= `dialog-title-${++count}`
    dialog!.setAttribute('aria-labelledby', title.id)
  })
