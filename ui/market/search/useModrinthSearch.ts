import { computed, watch } from 'vue'
import type { ModrinthProjectType } from '#shared/market/modrinth'
import type { SearchModel } from '../../content/useSearchModel.ts'
import { getSearchedMarkets } from '../categories/getSearchedMarkets.ts'
import { createModrinthSearch } from '../createModrinthSearch.ts'
import { getSearchedLoaders } from './getSearchedLoaders.ts'
import { createModrinthEntry } from './marketEntries.ts'
import { MARKET_SORTS } from './sortOptions.ts'
import { PAGE_SIZE, usePagedSearch } from './usePagedSearch.ts'

/**
 * Searches Modrinth for projects of one type.
 * @param fixedLoaders loaders to search for, in place of the mod loader that the user has chosen
 */
export function useModrinthSearch(projectType: ModrinthProjectType, model: SearchModel, fixedLoaders?: string[]) {
  const { keyword, gameVersion, modrinthCategories: categories, curseforgeCategory, sort, isModrinthActive, currentView } = model
  const loaders = computed(() => fixedLoaders ?? getSearchedLoaders(model))
  const isEnabled = computed(
    () => currentView.value === 'remote' && isModrinthActive.value && getSearchedMarkets(categories.value, curseforgeCategory.value).modrinth,
  )
  // The first order also applies until the user has chosen one. Modrinth's default is better then: without a keyword, it sorts by downloads.
  const order = computed(() => (sort.value ? MARKET_SORTS[sort.value]?.modrinth : undefined))

  const fetchHits = createModrinthSearch({ keyword, gameVersion, categories, loaders, projectType, sort: order, pageSize: PAGE_SIZE })
  const search = usePagedSearch(
    async (offset, signal) => {
      const { hits: data, limit, total_hits: total, offset: start } = await fetchHits(offset, signal)
      return { data, limit, total, offset: start }
    },
    () => isEnabled.value,
    () => JSON.stringify([keyword, loaders, categories, order, gameVersion].map(({ value }) => value)),
  )

  return {
    ...search,
    entries: computed(() => search.result.value?.data.map(createModrinthEntry) ?? []),
    /** Searches again whenever a filter changes, while the calling page is open. */
    effect: () => watch([keyword, loaders, categories, order, gameVersion, isEnabled], search.onSearch, { deep: true, immediate: true }),
  }
}
