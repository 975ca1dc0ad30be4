import { useDebounceFn } from '@vueuse/core'
import { computed, ref, shallowRef } from 'vue'

export interface ResultPage<Item> {
  data: Item[]
  /** How many there are on all pages. */
  total: number
  /** The place of the first of these. */
  offset: number
  limit: number
}

export const PAGE_SIZE = 20

/** Several filters change at once when a page opens, and the keyword with every letter. In milliseconds. */
const QUIET = 500

/**
 * Searches page by page. Only the newest search counts, whatever arrives later of an older one.
 *
 * @param isEnabled without it, a search empties the results
 */
export function usePagedSearch<Item>(fetchPage: (offset: number, signal: AbortSignal) => Promise<ResultPage<Item>>, isEnabled: () => boolean) {
  const result = shallowRef<ResultPage<Item>>()
  const page = ref(0)
  const loading = ref(false)
  const error = shallowRef<unknown>()
  const hasMore = computed(() => !!result.value && result.value.total > result.value.offset + result.value.limit)

  let current = new AbortController()
  const run = useDebounceFn(async (signal: AbortSignal) => {
    if (signal.aborted) return
    const next = await fetchPage(page.value * PAGE_SIZE, signal).catch((failure: unknown) => {
      if (signal.aborted) return
      error.value = failure
      // What an earlier search has found is no answer to this one.
      if (!page.value) result.value = undefined
    })
    if (signal.aborted) return
    if (next) result.value = { ...next, data: page.value && result.value ? [...result.value.data, ...next.data] : next.data }
    loading.value = false
  }, QUIET)

  function start(number: number) {
    current.abort()
    current = new AbortController()
    page.value = number
    error.value = undefined
    loading.value = isEnabled()
    if (loading.value) void run(current.signal)
    else result.value = undefined
  }

  return {
    result,
    page,
    loading,
    error,
    hasMore,
    onSearch: () => start(0),
    /** Fetches the next page, or once more the one that did not come. */
    loadMore: () => (hasMore.value && !loading.value ? start(error.value ? page.value : page.value + 1) : undefined),
  }
}
