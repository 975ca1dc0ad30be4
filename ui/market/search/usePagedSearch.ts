import { useDebounceFn } from '@vueuse/core'
import { computed, nextTick, ref, shallowRef } from 'vue'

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

/** What was found is shown for so long without asking again, in milliseconds. */
const LIFETIME = 10 * 60_000
/** The results of so many searches are kept. */
const MEMORY = 10

/** Joins what several searches have found, page by page. The next pages then follow, and every row stays in its place. */
export function joinPages<Item>(...results: Item[][]): Item[] {
  const count = Math.ceil(Math.max(...results.map(({ length }) => length)) / PAGE_SIZE)
  return Array.from({ length: count }, (_, page) => results.flatMap((items) => items.slice(page * PAGE_SIZE, (page + 1) * PAGE_SIZE))).flat()
}

/**
 * Searches page by page. Only the newest search counts, whatever arrives later of an older one.
 *
 * @param isEnabled without it, a search empties the results
 * @param getQuestion names what is looked for: who comes back to a search finds all that they have seen of it
 */
export function usePagedSearch<Item>(
  fetchPage: (offset: number, signal: AbortSignal) => Promise<ResultPage<Item>>,
  isEnabled: () => boolean,
  getQuestion?: () => string,
) {
  const result = shallowRef<ResultPage<Item>>()
  const page = ref(0)
  const loading = ref(false)
  const error = shallowRef<unknown>()
  const hasMore = computed(() => !!result.value && result.value.total > result.value.offset + result.value.limit)

  const known = new Map<string, { result: ResultPage<Item>; page: number; end: number }>()
  function remember(question: string, result: ResultPage<Item>) {
    known.delete(question)
    known.set(question, { result, page: page.value, end: Date.now() + LIFETIME })
    if (known.size > MEMORY) known.delete(known.keys().next().value!)
  }

  /** A moment later, when the other markets know too that something else is looked for. */
  function show(seen: { result: ResultPage<Item>; page: number }, signal: AbortSignal) {
    if (signal.aborted) return
    page.value = seen.page
    result.value = seen.result
    loading.value = false
  }

  let current = new AbortController()
  const run = useDebounceFn(async (signal: AbortSignal) => {
    if (signal.aborted) return
    const question = getQuestion?.()
    const next = await fetchPage(page.value * PAGE_SIZE, signal).catch((failure: unknown) => {
      if (!signal.aborted) error.value = failure
    })
    if (signal.aborted) return
    if (next) result.value = { ...next, data: page.value && result.value ? [...result.value.data, ...next.data] : next.data }
    if (next && question !== undefined) remember(question, result.value!)
    loading.value = false
  }, QUIET)

  function start(number: number) {
    current.abort()
    current = new AbortController()
    const { signal } = current
    page.value = number
    // What an earlier search has found is no answer to this one.
    if (!number) result.value = undefined
    error.value = undefined
    loading.value = isEnabled()
    const seen = number ? undefined : known.get(getQuestion?.() ?? '')
    if (!loading.value) return
    if (seen && Date.now() < seen.end) void nextTick(() => show(seen, signal))
    else void run(signal)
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
