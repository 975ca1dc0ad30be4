import { useTemplateRef, watch, type ComponentPublicInstance } from 'vue'

/** Scrolls an entry of the side bar into view when it becomes selected, such as a new instance at the end of a long list. */
export function useShownWhenSelected(isSelected: () => boolean) {
  const entry = useTemplateRef<ComponentPublicInstance>('item')
  watch(
    isSelected,
    (isSelected, wasSelected) => {
      // Scroll without an animation to an entry that is already selected when it appears.
      const behavior = wasSelected === undefined ? 'instant' : 'smooth'
      // Scroll in the next frame, so that the browser computes the layout only once.
      if (isSelected) requestAnimationFrame(() => entry.value?.$el.scrollIntoView({ block: 'nearest', behavior }))
    },
    { immediate: true },
  )
}
