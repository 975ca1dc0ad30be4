import useSWRV, { mutate, type IConfig } from 'swrv'
import { computed, inject, markRaw, toValue, watch, type InjectionKey, type MaybeRefOrGetter } from 'vue'
import { LocalStorageCache, type FetchState } from './LocalStorageCache.ts'

/** A request, and the key of its result in the cache: by convention the path of the remote resource. */
export interface CachedFetch<Data> {
  /** Key of the result in the cache. Nothing is fetched while it is empty. */
  key: MaybeRefOrGetter<string | undefined>
  fetcher: (signal?: AbortSignal) => Promise<Data>
}

export type FetchCacheConfig = ReturnType<typeof createFetchCacheConfig>
export const kFetchCacheConfig: InjectionKey<FetchCacheConfig> = Symbol('fetchCacheConfig')

const SECOND = 1000
const MINUTE = 60 * SECOND
const DAY = 24 * 60 * MINUTE

/** Timeout of a request, in ms. */
const TIMEOUT = MINUTE

export function createFetchCacheConfig() {
  return {
    cache: new LocalStorageCache('/cache'),
    shouldRetryOnError: true,
    revalidateOnFocus: false,
    revalidateDebounce: 1.5 * SECOND,
    errorRetryInterval: 5 * SECOND,
    errorRetryCount: 5,
    /** Age, in ms, up to which a cached value is used without a new request. */
    dedupingInterval: 10 * MINUTE,
    ttl: DAY,
  } satisfies IConfig
}

/** Cache settings of the window, overridden by `options`. */
const useFetchCacheConfig = (options: IConfig = {}): IConfig => ({ ...inject(kFetchCacheConfig, undefined), ...options })

/**
 * Returns the cached value at once and fetches a newer one in the background. `mutate` fetches again.
 * Vue does not observe the content of `data`, which is only replaced as a whole.
 */
export function useCachedFetch<Data>({ key, fetcher }: CachedFetch<Data>, options?: IConfig) {
  const current = computed(() => toValue(key))
  // When the key changes, the old value must not be shown for the new key. This watcher has to run before SWRV's own, which sets
  // the cached value.
  watch(current, () => {
    data.value = undefined
    error.value = undefined
  })
  const { data, error, isValidating, mutate } = useSWRV<Data, unknown>(
    current,
    async (wanted: string) => {
      // SWRV may delay the request. If the key has changed by then, the result would be stored under the wrong key.
      if (wanted !== toValue(key)) throw new Error(`${wanted} is no longer shown.`)
      return unobserved(await fetcher(AbortSignal.timeout(TIMEOUT)))
    },
    useFetchCacheConfig(options),
  )
  // Whether the first value for the current key is still missing. SWRV's `isValidating` also becomes false when the request for an
  // earlier key ends.
  const isAwaited = computed(() => !!current.value && data.value === undefined && error.value === undefined)
  return { data, error, isValidating: computed(() => isValidating.value || isAwaited.value), mutate }
}

const unobserved = <Data>(data: Data) => (typeof data === 'object' && data ? markRaw(data) : data) as Data

/** Returns the cached value if it is fresh, or else fetches it. */
export async function getCached<Data>({ key: wanted, fetcher }: CachedFetch<Data>, { cache, dedupingInterval }: FetchCacheConfig): Promise<Data> {
  const key = toValue(wanted)
  if (!key) throw new Error('Key is required')
  const entry = cache.get(key)
  const isFresh = entry && Date.now() - entry.createdAt < dedupingInterval
  // Fetch with SWRV's `mutate`, which also updates all components that show this key.
  const state: FetchState<Data> = isFresh ? entry.data : await mutate(key, fetcher(AbortSignal.timeout(TIMEOUT)), cache)
  if (state.error) throw state.error
  return state.data as Data
}

/** Returns the key in the cache for a request with parameters. Those without a value stay in the key, as empty ones. */
export function getQueryKey(path: string, parameters: Record<string, MaybeRefOrGetter<unknown>>): string {
  const query = Object.entries(parameters).map(([name, value]) => `${name}=${toValue(value) || ''}`)
  return `${path}?${query.join('&')}`
}
