/** Pictures, links and selected texts of the page are not for dragging: only what somebody made draggable is. */
export const keepContentInPlace = () =>
  document.addEventListener('dragstart', ({ dataTransfer }) => {
    if (dataTransfer?.effectAllowed === 'uninitialized') dataTransfer.effectAllowed = 'none'
  })
