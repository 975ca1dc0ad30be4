/** Prevents dragging pictures, links and selected text. Only elements that set `effectAllowed` themselves can be dragged. */
export const preventContentDrag = () =>
  document.addEventListener('dragstart', ({ dataTransfer }) => {
    if (dataTransfer?.effectAllowed === 'uninitialized') dataTransfer.effectAllowed = 'none'
  })
