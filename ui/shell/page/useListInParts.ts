import { computed, ref, watch } from 'vue'

/** How many entries are built at once. */
const PART = 12

/**
 * A list that some players have hundreds of entries in, as far as it is built. The rest follows part by part: all at once, it
 * would keep the window from everything else.
 */
export function useListInParts<Entry>(getList: () => readonly Entry[]) {
  const count = ref(PART)
  watch(
    () => [count.value, getList().length] as const,
    ([built, length], _, onCleanup) => {
      if (built >= length) return
      const timer = setTimeout(() => (count.value += PART))
      onCleanup(() => clearTimeout(timer))
    },
    { immediate: true, flush: 'post' },
  )
  return computed(() => getList().slice(0, count.value))
}
