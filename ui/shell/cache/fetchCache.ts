import useSWRV, { mutate, type IConfig } from 'swrv'
import { computed, inject, markRaw, toValue, watch, type InjectionKey, type MaybeRefOrGetter } from 'vue'
import { LocalStorageCache, type FetchState } from './LocalStorageCache.ts'

/** Something to fetch, and the key under which it is remembered: by convention the path of the remote resource. */
export interface CachedFetch<Data> {
  /** Nothing is fetched while there is no key. */
  key: MaybeRefOrGetter<string | undefined>
  fetcher: (signal?: AbortSignal) => Promise<Data>
}

export type FetchCacheConfig = ReturnType<typeof createFetchCacheConfig>
export const kFetchCacheConfig: InjectionKey<FetchCacheConfig> = Symbol('fetchCacheConfig')

const SECOND = 1000
const MINUTE = 60 * SECOND
const DAY = 24 * 60 * MINUTE

/** A server that never answers must not leave a page waiting for ever. */
const TIMEOUT = MINUTE

export function createFetchCacheConfig() {
  return {
    cache: new LocalStorageCache('/cache'),
    shouldRetryOnError: true,
    revalidateOnFocus: false,
    revalidateDebounce: 1.5 * SECOND,
    errorRetryInterval: 5 * SECOND,
    errorRetryCount: 5,
    /** What is younger is shown without a look at its source. */
    dedupingInterval: 10 * MINUTE,
    ttl: DAY,
  } satisfies IConfig
}

/** The window's settings of the fetch cache, with some of them replaced. */
const useFetchCacheConfig = (options: IConfig = {}): IConfig => ({ ...inject(kFetchCacheConfig, undefined), ...options })

/**
 * Shows at once what was fetched before, and looks for something newer. `mutate` fetches again.
 * Lists in `data` are replaced and not observed inside.
 */
export function useCachedFetch<Data>({ key, fetcher }: CachedFetch<Data>, options?: IConfig) {
  const current = computed(() => toValue(key))
  // What there was for another key is no answer to this one. It goes before the cache gives what it has.
  watch(current, () => {
    data.value = undefined
    error.value = undefined
  })
  const { data, error, isValidating, mutate } = useSWRV<Data, unknown>(
    current,
    async (wanted: string) => {
      // A look for something newer begins a little later. By then the page may show another thing, which is not to be kept as this one.
      if (wanted !== toValue(key)) throw new Error(`${wanted} is no longer shown.`)
      return unobserved(await fetcher(AbortSignal.timeout(TIMEOUT)))
    },
    useFetchCacheConfig(options),
  )
  // The end of a fetch for another key is not that of this one.
  const isAwaited = computed(() => !!current.value && data.value === undefined && error.value === undefined)
  return { data, error, isValidating: computed(() => isValidating.value || isAwaited.value), mutate }
}

const unobserved = <Data>(data: Data) => (typeof data === 'object' && data ? markRaw(data) : data) as Data

/** Fetches a value that is needed once, unless it was fetched a short time ago. */
export function getCached<Data>({ key, fetcher }: CachedFetch<Data>, { cache, dedupingInterval }: FetchCacheConfig): Promise<Data> {
  return getCachedByKey(toValue(key), fetcher, cache, dedupingInterval)
}

async function getCachedByKey<Data>(
  key: string | undefined,
  fetcher: CachedFetch<Data>['fetcher'],
  cache: LocalStorageCache,
  dedupingInterval: number,
  { abortSignal = AbortSignal.timeout(TIMEOUT), ttl }: { abortSignal?: AbortSignal; ttl?: number } = {},
): Promise<Data> {
  if (!key) throw new Error('Key is required')
  const entry = cache.get(key)
  const isFresh = entry && Date.now() - entry.createdAt < dedupingInterval
  // Everyone who shows the same key sees the new value too.
  const state: FetchState<Data> = isFresh ? entry.data : await mutate(key, fetcher(abortSignal), cache, ttl)
  if (state.error) throw state.error
  return state.data as Data
}

/** A key made of a path and what is asked of it. A parameter without a value keeps its place. */
export function getQueryKey(path: string, parameters: Record<string, MaybeRefOrGetter<unknown>>): string {
  const query = Object.entries(parameters).map(([name, value]) => `${name}=${toValue(value) || ''}`)
  return `${path}?${query.join('&')}`
}
