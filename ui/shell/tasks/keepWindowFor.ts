import { ref } from 'vue'

/** How much the player has clicked and not got yet, such as a new game. What is installed into a game is counted there. */
export const awaited = ref(0)
/** How many installations have failed. */
export const failures = ref(0)

/** Lets this come to its end out of sight if the player closes the window meanwhile. */
export function keepWindowFor<Result>(work: Promise<Result>): Promise<Result> {
  awaited.value++
  work.catch(() => failures.value++).finally(() => awaited.value--)
  return work
}
