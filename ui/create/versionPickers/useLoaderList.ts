import { computed, ref, toValue, type MaybeRefOrGetter } from 'vue'
import { useI18n } from 'vue-i18n'
import type { LoaderVersion } from '../../instance/versionLists/versionLists.ts'
import { useCachedFetch, type CachedFetch } from '../../shell/cache/fetchCache.ts'
import type { VersionMenuItem } from './VersionMenuItem.ts'

/** Lists the versions of a mod loader of which each works with every supported version of the game. */
export function useLoaderList(gameVersions: CachedFetch<string[]>, loaderVersions: CachedFetch<LoaderVersion[]>, minecraft: MaybeRefOrGetter<string>) {
  const { t } = useI18n()
  const games = useCachedFetch(gameVersions)
  const loaders = useCachedFetch(loaderVersions)
  /** Whether versions that are not marked as stable are listed, too. Only the newest one has that mark, so they are by default. */
  const snapshot = ref(true)

  const items = computed((): VersionMenuItem[] => {
    if (!games.data.value?.includes(toValue(minecraft))) return []
    const shown = (loaders.data.value ?? []).filter(({ stable }) => stable || snapshot.value)
    return shown.map(({ version: name, stable }) => {
      if (stable === undefined) return { name }
      return stable ? { name, tag: t('fabricVersion.stable'), tagColor: 'primary' } : { name, tag: t('fabricVersion.unstable') }
    })
  })

  return {
    items,
    snapshot,
    // Without the list of supported games, it is unknown whether the loader supports this one.
    error: computed(() => loaders.error.value ?? games.error.value),
    refreshing: computed(() => loaders.isValidating.value || games.isValidating.value),
    refresh: () => void Promise.all([games.mutate(), loaders.mutate()]),
  }
}
