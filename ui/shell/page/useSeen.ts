import { ref, type Ref } from 'vue'

/**
 * Becomes true after the first frame of the component has been drawn. Content that is out of sight at first is rendered only then,
 * so that the page appears sooner.
 */
export function useSeen(): Readonly<Ref<boolean>> {
  const isSeen = ref(false)
  // The browser draws the frame between this callback and the timeout.
  requestAnimationFrame(() => setTimeout(() => (isSeen.value = true)))
  return isSeen
}

/** Counts up to `count` after the first frame has been drawn, to render the parts of a long page one by one without blocking the window. */
export function useSeenParts(count: number): Readonly<Ref<number>> {
  const parts = ref(0)
  const buildNext = () => {
    parts.value++
    if (parts.value < count) setTimeout(buildNext)
  }
  requestAnimationFrame(() => setTimeout(buildNext))
  return parts
}
