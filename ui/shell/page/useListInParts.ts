import { computed, ref, watch } from 'vue'

/** Number of list entries that are rendered at once. */
const PART = 12

/** Returns the part of a list that is rendered. It grows step by step, as rendering hundreds of entries at once would block the window. */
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
