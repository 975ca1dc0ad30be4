import { computed } from 'vue'
import { useCachedFetch } from '../../shell/cache/fetchCache.ts'
import { useMinecraftVersions } from './versionLists.ts'

/** All versions of the game, newest first. */
export function useMinecraftVersionList() {
  const { data, error, isValidating, mutate } = useCachedFetch(useMinecraftVersions)
  const versions = computed(() => data.value?.versions ?? [])
  const find = (kind: 'release' | 'snapshot') => versions.value.find(({ id }) => id === data.value?.latest[kind])
  return {
    versions,
    /** The newest release. */
    release: computed(() => find('release')),
    /** The newest snapshot. */
    snapshot: computed(() => find('snapshot')),
    error,
    isValidating,
    mutate,
  }
}
