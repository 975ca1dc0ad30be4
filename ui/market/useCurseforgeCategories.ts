import { createSharedComposable } from '@vueuse/core'
import type { CurseforgeCategory } from '#shared/market/curseforge'
import { useCachedFetch } from '../shell/cache/fetchCache.ts'
import { useMarketKeys } from '../shell/models/useMarketKeys.ts'
import { curseforgeClient } from './clients.ts'
import { useCategoryTexts } from './useCategoryTexts.ts'

/** The categories of projects at CurseForge. Without an API key, there are none, and no error. */
export const useCurseforgeCategories = createSharedComposable(() => {
  const { hasCurseforge } = useMarketKeys()
  const { data, isValidating, error, mutate } = useCachedFetch({
    key: () => (hasCurseforge.value ? '/curseforge/categories' : undefined),
    fetcher: (signal) => curseforgeClient.getCategories(signal),
  })
  return { categories: data, refreshing: isValidating, refresh: () => mutate(), error }
})

/**
 * Returns the categories of one class of projects.
 * @param slug slug of the class, such as "mc-mods"
 */
export function listCategoriesOf(slug: string | undefined, categories: CurseforgeCategory[] = []): CurseforgeCategory[] {
  const parent = slug ? categories.find((category) => category.slug === slug) : undefined
  return parent ? categories.filter(({ parentCategoryId }) => parentCategoryId === parent.id) : []
}

export const useCurseforgeCategoryI18n = () => useCategoryTexts('curseforgeCategory')
