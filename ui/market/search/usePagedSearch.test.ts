/*
 * Tests the joining of pages and the paged search with fake timers. Each stub page has its own
 * offset as its only item, so the data shows which pages were loaded, and in which order. The
 * clock is moved by 500 ms after a call because the search waits that long before it sends a
 * request.
 */
import { expect, test, vi } from 'vitest'
import { createPromiseSignal } from '#shared/util/promiseSignal'
import { joinPages, usePagedSearch, type ResultPage } from './usePagedSearch.ts'

vi.useFakeTimers()
/**
 * A total of 45 with 20 per page makes three pages, at offsets 0, 20 and 40. After the last, 40 +
 * 20 exceeds 45, so there are no more.
 */
const page = (offset: number, total = 45): ResultPage<number> => ({ data: [offset], total, offset, limit: 20 })

test('more results of one market follow those of the other', () => {
  const list = (market: string, length: number) => Array.from({ length }, (_, index) => `${market}${index}`)
  const before = joinPages(list('a', 20), list('b', 20), list('c', 3))
  expect(before).toEqual([...list('a', 20), ...list('b', 20), ...list('c', 3)])
  // The first 20 of a, the first 20 of b and all 3 of c still make up the first 43 rows. The
  // further rows of a and b come after them.
  expect(joinPages(list('a', 30), list('b', 40), list('c', 3)).slice(0, 43)).toEqual(before)
})

test('adds page to page, and asks once for many changes', async () => {
  const fetchPage = vi.fn(async (offset: number) => page(offset))
  const { result, hasMore, loading, onSearch, loadMore } = usePagedSearch(fetchPage, () => true)
  for (let change = 0; change < 5; change++) onSearch()
  await vi.advanceTimersByTimeAsync(500)
  expect([fetchPage.mock.calls.length, result.value?.data, hasMore.value]).toEqual([1, [0], true])

  // The first call sets `loading`, so the other four do nothing. Otherwise the page number would
  // rise by five.
  for (let scroll = 0; scroll < 5; scroll++) loadMore()
  await vi.advanceTimersByTimeAsync(500)
  loadMore()
  await vi.advanceTimersByTimeAsync(500)
  loadMore()
  expect([result.value?.data, hasMore.value, loading.value]).toEqual([[0, 20, 40], false, false])
})

test('shows what the newest search has found, however late an older one answers', async () => {
  const answers = [createPromiseSignal<ResultPage<number>>(), createPromiseSignal<ResultPage<number>>()]
  // A copy, as each request takes its promise out of this list, while `answers` is still needed to
  // settle them.
  const waiting = [...answers]
  let isEnabled = true
  const { result, error, loading, onSearch } = usePagedSearch(
    () => waiting.shift()!.promise,
    () => isEnabled,
  )
  onSearch()
  await vi.advanceTimersByTimeAsync(500)
  onSearch()
  await vi.advanceTimersByTimeAsync(500)
  answers[1]!.resolve(page(2))
  // The second search has aborted the signal of the first, so this failure must not become the
  // error shown.
  answers[0]!.reject(new Error('late'))
  await vi.advanceTimersByTimeAsync(0)
  expect([result.value?.data, error.value, loading.value]).toEqual([[2], undefined, false])

  // A disabled search clears the results at once, so the clock is not moved here.
  isEnabled = false
  onSearch()
  expect([result.value, loading.value]).toEqual([undefined, false])
})

test('who comes back to a search finds all that they have seen of it', async () => {
  const fetchPage = vi.fn(async (offset: number) => page(offset))
  let question = 'lamp'
  const { result, onSearch, loadMore } = usePagedSearch(
    fetchPage,
    () => question !== '',
    () => question,
  )
  const search = async (text: string) => {
    question = text
    onSearch()
    await vi.advanceTimersByTimeAsync(500)
    return result.value?.data
  }
  await search('lamp')
  loadMore()
  await vi.advanceTimersByTimeAsync(500)
  expect([await search('torch'), await search(''), await search('lamp')]).toEqual([[0], undefined, [0, 20]])
  // Two pages for "lamp" and one for "torch". The return to "lamp" needed no request.
  expect(fetchPage).toHaveBeenCalledTimes(3)
  // Ten minutes is the lifetime of remembered results, so the next search starts again with the
  // first page only.
  await vi.advanceTimersByTimeAsync(600_000)
  expect(await search('lamp')).toEqual([0])
})

test('asks again for a page that did not come', async () => {
  const fetchPage = vi.fn(async (offset: number) => page(offset))
  const { result, error, onSearch, loadMore } = usePagedSearch(fetchPage, () => true)
  onSearch()
  await vi.advanceTimersByTimeAsync(500)
  fetchPage.mockRejectedValueOnce(new Error('offline'))
  // The first pass fails, and the second must ask for the same page again. Going on to the next
  // one would give [0, 40].
  for (const isMissing of [true, false]) {
    loadMore()
    await vi.advanceTimersByTimeAsync(500)
    expect(!!error.value).toBe(isMissing)
  }
  expect(result.value?.data).toEqual([0, 20])

  fetchPage.mockRejectedValueOnce(new Error('offline'))
  onSearch()
  await vi.advanceTimersByTimeAsync(500)
  // Results of the previous search would be mistaken for the answer.
  expect([!!error.value, result.value]).toEqual([true, undefined])
})
