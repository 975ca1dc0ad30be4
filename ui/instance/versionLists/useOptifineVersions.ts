/*
 * Wraps the cached OptiFine list, so that `versions` is an empty array while there is no data.
 */
import { computed } from 'vue'
import { useCachedFetch } from '../../shell/cache/fetchCache.ts'
import { optifineVersions } from './versionLists.ts'

export function useOptifineVersions() {
  const { data, error, isValidating, mutate } = useCachedFetch(optifineVersions)
  return { versions: computed(() => data.value ?? []), error, isValidating, mutate }
}
