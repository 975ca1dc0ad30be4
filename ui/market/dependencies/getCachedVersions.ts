import { toValue } from 'vue'
import { type CachedFetch, type FetchCacheConfig, getCached } from '../../shell/cache/fetchCache.ts'

/** A mod is installed without a library that has no version. That answer is not cached, so that a retry asks the market again. */
export async function getCachedVersions<Version>(versions: CachedFetch<Version[]>, config: FetchCacheConfig): Promise<Version[]> {
  const found = await getCached(versions, config)
  if (!found.length) config.cache.delete(toValue(versions.key)!)
  return found
}
