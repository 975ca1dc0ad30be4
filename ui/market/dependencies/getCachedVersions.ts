import { toValue } from 'vue'
import { type CachedFetch, type FetchCacheConfig, getCached } from '../../shell/cache/fetchCache.ts'

/** Does not cache an empty list, so that a retry asks the market again for the missing library. */
export async function getCachedVersions<Version>(versions: CachedFetch<Version[]>, config: FetchCacheConfig): Promise<Version[]> {
  const found = await getCached(versions, config)
  if (!found.length) config.cache.delete(toValue(versions.key)!)
  return found
}
