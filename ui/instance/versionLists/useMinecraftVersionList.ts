/*
 * Derives the version list and its latest release and snapshot from one cached manifest, so they
 * change together.
 */
import { computed } from 'vue'
import { useCachedFetch } from '../../shell/cache/fetchCache.ts'
import { useMinecraftVersions } from './versionLists.ts'

/** All versions of the game, newest first. */
export function useMinecraftVersionList() {
  const { data, error, isValidating, mutate } = useCachedFetch(useMinecraftVersions)
  const versions = computed(() => data.value?.versions ?? [])
  // Gives undefined while there is no data, or when the list lacks the id named in `latest`.
  const find = (kind: 'release' | 'snapshot') => versions.value.find(({ id }) => id === data.value?.latest[kind])
  return {
    versions,
    release: computed(() => find('release')),
    snapshot: computed(() => find('snapshot')),
    error,
    isValidating,
    mutate,
  }
}
