import { computed, shallowReactive } from 'vue'

/** Values that `useKept` keeps for pages, by the name and owner of each. They are lost when the window closes. */
const kept = shallowReactive(new Map<string, unknown>())

/** Removes the kept values of a deleted instance, as a new instance may get the same path. */
export function forgetGame(path: string) {
  for (const thing of [...kept.keys()]) if (JSON.parse(thing).includes(path)) kept.delete(thing)
}

/**
 * Keeps a value of a page, such as a search text or a filter, for each thing that the page shows, such as an instance.
 * @param getThing returns the name of the value, and everything that it belongs to, such as the path of the instance
 */
export function useKept<Value>(getThing: () => unknown[], initial: Value) {
  const thing = computed(() => JSON.stringify(getThing()))
  return computed<Value>({
    get: () => (kept.has(thing.value) ? (kept.get(thing.value) as Value) : initial),
    set: (value) => void kept.set(thing.value, value),
  })
}
