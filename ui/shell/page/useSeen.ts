import { ref, type Ref } from 'vue'

/**
 * Turns true once the player has seen the component that calls it. What is out of sight at first, such as the end of a long
 * page, is built only then: nobody waits for it.
 */
export function useSeen(): Readonly<Ref<boolean>> {
  const isSeen = ref(false)
  // The frame is drawn right after this, and then the timer runs.
  requestAnimationFrame(() => setTimeout(() => (isSeen.value = true)))
  return isSeen
}

/**
 * Counts up to the number of parts that follow on a long page, once the player has seen its beginning. Between two parts, the
 * window does what the player asks for.
 */
export function useSeenParts(count: number): Readonly<Ref<number>> {
  const parts = ref(0)
  const buildNext = () => {
    parts.value++
    if (parts.value < count) setTimeout(buildNext)
  }
  requestAnimationFrame(() => setTimeout(buildNext))
  return parts
}
