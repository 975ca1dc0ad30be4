/*
 * Tests the fetch cache together with its local storage, using a fake clock, a fake storage and a
 * hand-operated idle callback. Time starts at 0 before each test and moves only when a test moves
 * it, so ages and expiry can be checked exactly. The storage is new each time too, but the
 * module's count of stored characters carries over from test to test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import { createFetchCacheConfig, getCached, getQueryKey, useCachedFetch } from './fetchCache.ts'

const MINUTE = 60_000

/** Stand-in for the local storage, with a limit in characters. */
class TestStorage {
  /**
   * As an own property, the limit is listed by Object.keys, so the expected key lists below
   * contain "limit".
   */
  limit = Infinity
  getItem(key: string) {
    return Object.hasOwn(this, key) ? (this as any)[key] : null
  }
  setItem(key: string, value: string) {
    // The old value of the same key is left out, as it would be replaced. The size is that of the
    // JSON text, so quotes and brackets count too.
    const others = Object.entries(this).filter(([name]) => name !== 'limit' && name !== key)
    if (JSON.stringify([...others, [key, value]]).length > this.limit) throw new Error('QuotaExceededError')
    Object.assign(this, { [key]: value })
  }
  removeItem(key: string) {
    delete (this as any)[key]
  }
}

let storage: TestStorage
let idle: () => void

beforeEach(() => {
  storage = new TestStorage()
  vi.useFakeTimers({ now: 0 })
  vi.stubGlobal('localStorage', storage)
  // The callback is only kept, so cleaning happens when a test calls idle().
  vi.stubGlobal('requestIdleCallback', (callback: () => void) => void (idle = callback))
  for (const method of ['warn', 'debug'] as const) vi.spyOn(console, method).mockReturnValue()
})

test('a value is fetched again once it is no longer fresh, and a failure is never kept', async () => {
  const config = createFetchCacheConfig()
  const fetcher = vi.fn(async (_signal?: AbortSignal) => ['1.20'])
  const get = () => getCached({ key: '/versions', fetcher }, config)

  expect([await get(), await get(), fetcher.mock.calls.length]).toEqual([['1.20'], ['1.20'], 1])
  // The signal ends the request after a timeout, as a server may never answer.
  expect(fetcher.mock.calls[0][0]).toBeInstanceOf(AbortSignal)
  // The age now equals the deduping interval exactly, and only a smaller age counts as fresh.
  vi.setSystemTime(10 * MINUTE)
  fetcher.mockRejectedValueOnce(new Error('offline'))
  await expect(get()).rejects.toThrow('offline')
  // The failed request was the second call. It left nothing fresh behind, so this third one is
  // needed.
  expect([await get(), fetcher.mock.calls.length]).toEqual([['1.20'], 3])
  // The user has set the clock back.
  vi.setSystemTime(0)
  // The entry was stored at minute 10, which now lies in the future, so it counts as infinitely
  // old.
  expect([await get(), fetcher.mock.calls.length]).toEqual([['1.20'], 4])
  await expect(getCached({ key: '', fetcher }, config)).rejects.toThrow('Key is required')
  // The launcher has been updated, and may process the answer in another way.
  vi.stubGlobal('pagesBuild', 'next')
  expect(config.cache.get('/versions')).toBeUndefined()
  expect([await get(), await get(), fetcher.mock.calls.length]).toEqual([['1.20'], ['1.20'], 5])
  vi.unstubAllGlobals()
})

test('what was fetched for one key never stands for another, not even when that fails', async () => {
  for (const name of ['window', 'document']) vi.stubGlobal(name, {})
  const word = ref('caves')
  const fetcher = vi.fn(async () => [word.value])
  const scope = effectScope()
  const { data, error, isValidating } = scope.run(() => useCachedFetch({ key: () => `/search?${word.value}`, fetcher }, createFetchCacheConfig()))!
  const search = async (text: string) => {
    word.value = text
    await nextTick()
    // Taken before the answer arrives: the value of the previous key must be gone by now.
    const before = [data.value, isValidating.value]
    await vi.advanceTimersByTimeAsync(0)
    return [before, [data.value, error.value, isValidating.value]]
  }
  expect(await search('caves')).toEqual([
    [undefined, true],
    [['caves'], undefined, false],
  ])
  const failure = new Error('offline')
  fetcher.mockRejectedValueOnce(failure)
  expect(await search('roads')).toEqual([
    [undefined, true],
    [undefined, failure, false],
  ])
  // The earlier value comes from the cache at once, and it is still fresh, so no validation is
  // shown.
  expect(await search('caves')).toEqual([
    [['caves'], false],
    [['caves'], undefined, false],
  ])
  scope.stop()
})

test('entries that expired, and what nobody can read, are cleaned away when the window has time', async () => {
  const { cache } = createFetchCacheConfig()
  storage.setItem('selectedUserId', 'steve')
  storage.setItem('/cache/broken', '{')
  // This entry expires after 30 seconds, while the next one gets the default of seven days. Only
  // the first is outdated at minute 6.
  cache.set('/search', { data: 1, isValidating: false }, 30_000)
  cache.set('/versions', { data: 2, isValidating: false })
  vi.setSystemTime(6 * MINUTE)
  // Reading schedules the cleaning, since more than five minutes have passed since time 0.
  cache.get('/versions')
  idle()
  expect(Object.keys(storage)).toEqual(['limit', 'selectedUserId', '/cache/versions'])
})

test('a full storage costs what was fetched before, then the cache, but never a fetch or what the user chose', async () => {
  const config = createFetchCacheConfig()
  const get = (key: string, length: number) => getCached({ key, fetcher: async () => 'x'.repeat(length) }, config)
  storage.setItem('selectedUserId', 'steve')
  storage.limit = 400_000

  await get('/old', 200_000)
  // Two values of 200,000 characters exceed the limit, so the cache is emptied and the new one is
  // stored alone.
  await get('/new', 200_000)
  expect(Object.keys(storage)).toEqual(['limit', 'selectedUserId', '/cache/new'])
  // The text itself would fit, but not with the 100,000 characters of spare room, so it is removed
  // again. The caller still receives it.
  expect(await get('/huge', 350_000)).toHaveLength(350_000)
  // This would throw if the huge value were still stored: 350,000 and 90,000 exceed 400,000.
  storage.setItem('instanceGroup', 'x'.repeat(90_000))
  expect(storage.getItem('selectedUserId')).toBe('steve')
})

test('a query key keeps the places of its parameters', () => {
  // The getter is resolved to 2, while 0 is treated like a missing value and leaves its place
  // empty.
  expect(getQueryKey('/search', { query: 'map', page: () => 2, loader: '', from: 0 })).toBe('/search?query=map&page=2&loader=&from=')
})
