/*
 * Fetches four lists of tags through the fetch cache and offers them with one common loading state
 * and one common error. Callers share the same refs, as the composable is shared.
 */
import { createSharedComposable } from '@vueuse/core'
import { computed } from 'vue'
import { type CachedFetch, useCachedFetch } from '../shell/cache/fetchCache.ts'
import { modrinthClient } from './clients.ts'
import { useCategoryTexts } from './useCategoryTexts.ts'

/** Modrinth's game versions, licenses, categories and mod loaders. They are fetched on first use, and empty until then. */
export const useModrinthTags = createSharedComposable(() => {
  const [gameVersions, isGameVersionValidating, errorGameVersions] = useList('gameVersions', (signal) => modrinthClient.getGameVersionTags(signal))
  const [licenses, isLicenseValidating, errorLicenses] = useList('licenses', (signal) => modrinthClient.getLicenseTags(signal))
  const [categories, isCategoryValidating, errorCategories] = useList('categories', (signal) => modrinthClient.getCategoryTags(signal))
  const [modLoaders, isModLoaderValidating, errorModLoaders] = useList('modLoaders', (signal) => modrinthClient.getLoaderTags(signal))
  const validating = [isGameVersionValidating, isLicenseValidating, isCategoryValidating, isModLoaderValidating]
  // The order matters when several lists fail: the first error found is the one reported.
  const errors = [errorGameVersions, errorLicenses, errorCategories, errorModLoaders]
  return {
    gameVersions,
    licenses,
    categories,
    modLoaders,
    environments: ['client', 'server'],
    refreshing: computed(() => validating.some(({ value }) => value)),
    error: computed(() => errors.find(({ value }) => value)?.value),
  }
})

/**
 * A category such as "magic" is looked up as "modrinth.categories.magic".
 */
export const useModrinthCategoryI18n = () => useCategoryTexts('modrinth.categories')

/**
 * The name becomes part of the cache key, so each list needs its own.
 */
function useList<Tag>(name: string, fetcher: CachedFetch<Tag[]>['fetcher']) {
  const { data, isValidating, error } = useCachedFetch({ key: `/modrinth/tags/${name}`, fetcher })
  // Returned as a tuple, so that each destructured part keeps its own type.
  return [computed(() => data.value ?? []), isValidating, error] as const
}
