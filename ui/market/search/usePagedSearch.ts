import { useDebounceFn } from '@vueuse/core'
import { computed, nextTick, ref, shallowRef } from 'vue'

export interface ResultPage<Item> {
  data: Item[]
  /** Number of results of the whole search, on all pages. */
  total: number
  /** Index of the first result on this page. */
  offset: number
  limit: number
}

export const PAGE_SIZE = 20

/** Delay before a search, in ms. Several filters change at once when a page opens, and the keyword changes with every letter. */
const QUIET = 500

/** Time, in ms, for which the results of an earlier search are shown again without a new request. */
const LIFETIME = 10 * 60_000
/** Number of earlier searches whose results are kept. */
const MEMORY = 10

/** Joins the results of several searches page by page, so that rows keep their places when further pages follow. */
export function joinPages<Item>(...results: Item[][]): Item[] {
  const count = Math.ceil(Math.max(...results.map(({ length }) => length)) / PAGE_SIZE)
  return Array.from({ length: count }, (_, page) => results.flatMap((items) => items.slice(page * PAGE_SIZE, (page + 1) * PAGE_SIZE))).flat()
}

/**
 * A search in one market that loads its results page by page. Answers to older searches are ignored.
 * @param isEnabled if it returns false, a search only clears the results
 * @param getQuestion returns the search parameters; repeating a search shows all pages that were loaded for them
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

  /** Shows the results of an earlier search again. Called a tick later, when the other markets' searches have started, too. */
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
    // Results of the previous search must not be shown for this one.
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
    /** Loads the next page of results, or the same one again after an error. */
    loadMore: () => (hasMore.value && !loading.value ? start(error.value ? page.value : page.value + 1) : undefined),
  }
}
