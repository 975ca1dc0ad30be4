import { ref } from 'vue'

/** Number of running operations, such as creating an instance. `takeTurn.ts` tracks installations into an instance. */
export const awaited = ref(0)
/** Number of operations and installations that have failed. */
export const failures = ref(0)

/** Lets an operation finish if the user closes the window meanwhile: the window is then only hidden (see `useLastInstalls`). */
export function keepWindowFor<Result>(work: Promise<Result>): Promise<Result> {
  awaited.value++
  work.catch(() => failures.value++).finally(() => awaited.value--)
  return work
}
