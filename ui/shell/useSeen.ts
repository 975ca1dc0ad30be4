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
