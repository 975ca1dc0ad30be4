import { toValue } from 'vue'
import { type CachedFetch, type FetchCacheConfig, getCached } from '../../shell/cache/fetchCache.ts'

/** A mod comes without a library that has no version. So that is not remembered, and who tries again asks again. */
export async function getCachedVersions<Version>(versions: CachedFetch<Version[]>, config: FetchCacheConfig): Promise<Version[]> {
  const found = await getCached(versions, config)
  if (!found.length) config.cache.delete(toValue(versions.key)!)
  return found
}
