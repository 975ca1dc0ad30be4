import { defaultRangeExtractor, type Range } from '@tanstack/vue-virtual'
import { computed, ref } from 'vue'

type Key = string | number

/**
 * Makes a list usable by keyboard: Tab stops at a single row, so that it also leaves a long list, and the arrow keys move from row to row.
 * @param getKeys returns the keys of all rows
 * @param choose returns the index of the row at which Tab stops while no row has the focus
 */
export function useRowFocus(getKeys: () => Key[], choose: () => number | undefined) {
  const focusedKey = ref<Key>()
  const stop = computed(() => {
    const focused = focusedKey.value === undefined ? -1 : getKeys().indexOf(focusedKey.value)
    return focused < 0 ? choose() : focused
  })
  const getTabIndex = (index: number) => (index === stop.value ? 0 : -1)

  /** Option of the virtual list: always renders the row at which Tab stops, even when it is scrolled out of view. */
  const extractRange = computed(() => {
    const always = stop.value === undefined ? [] : [stop.value]
    return (range: Range) => [...new Set([...defaultRangeExtractor(range), ...always])].sort((one, other) => one - other)
  })

  return { focusedKey, getTabIndex, extractRange }
}

/** Focuses the next or the previous row after an arrow key. From outside the rows, the down arrow leads to the first one. */
export function stepToRow(event: KeyboardEvent, rows: HTMLElement[]) {
  const current = rows.findIndex((row) => row.contains(event.target as Node))
  const next = rows[current + (event.key === 'ArrowDown' ? 1 : -1)]
  if (!next) return
  event.preventDefault()
  next.focus()
}
