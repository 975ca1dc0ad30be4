import { useTemplateRef, watch, type ComponentPublicInstance } from 'vue'

/** Scrolls an entry into view when it is selected: it may have been chosen elsewhere, like a new one at the end of a long list. */
export function useShownWhenSelected(name: string, isSelected: () => boolean) {
  const entry = useTemplateRef<ComponentPublicInstance>(name)
  watch(
    isSelected,
    (isSelected, wasSelected) => {
      // One that comes selected is simply there.
      const behavior = wasSelected === undefined ? 'instant' : 'smooth'
      // With the next frame, for which the page is laid out anyway.
      if (isSelected) requestAnimationFrame(() => entry.value?.$el.scrollIntoView({ block: 'nearest', behavior }))
    },
    { immediate: true },
  )
}
