import { computed, shallowReactive } from 'vue'

/** For as long as the window is open. */
const kept = shallowReactive(new Map<string, unknown>())

/** The next game may lie where a deleted one lay, and begins anew all the same. */
export function forgetGame(path: string) {
  for (const thing of [...kept.keys()]) if (JSON.parse(thing).includes(path)) kept.delete(thing)
}

/**
 * What a page keeps of the thing that it shows, such as a word or a filter. Another thing begins anew, and whoever comes back
 * finds the old one as they left it. Without that, what was right for the first thing would be left over for the next.
 *
 * @param getThing names what is kept, and all that it belongs to, such as the game and the search
 */
export function useKept<Value>(getThing: () => unknown[], initial: Value) {
  const thing = computed(() => JSON.stringify(getThing()))
  return computed<Value>({
    get: () => (kept.has(thing.value) ? (kept.get(thing.value) as Value) : initial),
    set: (value) => void kept.set(thing.value, value),
  })
}
