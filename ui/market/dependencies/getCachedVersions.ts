import { toValue } from 'vue'
import { type CachedFetch, type FetchCacheConfig, getCached } from '../../shell/cache/fetchCache.ts'

/**
 * Returns the versions of a project from the cache, or requests them. An empty list is not cached, so that a retry asks the market
 * again for a missing library.
 */
export async function getCachedVersions<Version>(versions: CachedFetch<Version[]>, config: FetchCacheConfig): Promise<Version[]> {
  const found = await getCached(versions, config)
  if (!found.length) config.cache.delete(toValue(versions.key)!)
  return found
}
