let count = 0

/** Gives each dialog the name that stands at its top, which the kit does not do: whoever hears the page is told what has opened. */
export const nameDialogs = () =>
  document.addEventListener('focusin', ({ target }) => {
    const dialog = (target as Element).closest('[role=dialog]:not([aria-label])')
    const title = dialog?.querySelector('.v-card-title')
    if (!title) return
    title.id ||= `dialog-title-${++count}`
    dialog!.setAttribute('aria-labelledby', title.id)
  })
