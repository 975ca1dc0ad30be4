import { defaultRangeExtractor, type Range } from '@tanstack/vue-virtual'
import { computed, ref } from 'vue'

type Key = string | number

/**
 * The keyboard in a list that draws only the rows in view. Tab stops at a single row, or nobody would get past a long list,
 * and the arrow keys lead from row to row.
 * @param getKeys the keys of all rows
 * @param choose the index of the row at which Tab stops while none has the focus
 */
export function useRowFocus(getKeys: () => Key[], choose: () => number | undefined) {
  const focusedKey = ref<Key>()
  const stop = computed(() => {
    const focused = focusedKey.value === undefined ? -1 : getKeys().indexOf(focusedKey.value)
    return focused < 0 ? choose() : focused
  })
  const getTabIndex = (index: number) => (index === stop.value ? 0 : -1)

  /** For the list's options: the row where Tab stops is drawn wherever the list is scrolled to. */
  const extractRange = computed(() => {
    const always = stop.value === undefined ? [] : [stop.value]
    return (range: Range) => [...new Set([...defaultRangeExtractor(range), ...always])].sort((one, other) => one - other)
  })

  return { focusedKey, getTabIndex, extractRange }
}

/** Goes to the next row, or the one before. From outside of the rows, the arrow down leads to the first. */
export function stepToRow(event: KeyboardEvent, rows: HTMLElement[]) {
  const current = rows.findIndex((row) => row.contains(event.target as Node))
  const next = rows[current + (event.key === 'ArrowDown' ? 1 : -1)]
  if (!next) return
  event.preventDefault()
  next.focus()
}
