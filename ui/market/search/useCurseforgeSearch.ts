/*
 * Runs the paged search at CurseForge for one class of projects and turns the mods it finds into
 * entries. The filters come from the search model and are read anew for each request; they also
 * form the key that `usePagedSearch` receives. Calling `effect` starts a watcher that searches at
 * once and again after each change of a filter.
 */
import { computed, watch, type Ref } from 'vue'
import { ModLoaderType, type CurseforgeClassId } from '#shared/market/curseforge'
import type { SearchModel } from '../../content/useSearchModel.ts'
import { getSearchedMarkets } from '../categories/getSearchedMarkets.ts'
import { curseforgeClient } from '../clients.ts'
import { getLoaderTypes } from '../loaders.ts'
import { getSearchedLoaders } from './getSearchedLoaders.ts'
import { createCurseforgeEntry } from './marketEntries.ts'
import { MARKET_SORTS } from './sortOptions.ts'
import { PAGE_SIZE, usePagedSearch } from './usePagedSearch.ts'

/**
 * Searches CurseForge for projects of one class.
 * @param hasCurseforge whether this build has an API key for CurseForge
 */
export function useCurseforgeSearch(classId: CurseforgeClassId, model: SearchModel, hasCurseforge: Ref<boolean>) {
  const { keyword, modLoader, gameVersion, modrinthCategories, curseforgeCategory, sort, isCurseforgeActive, currentView } = model
  const isAsked = computed(() => getSearchedMarkets(modrinthCategories.value, curseforgeCategory.value).curseforge)
  // All four conditions must hold: the remote view is open, the market is switched on, a key
  // exists, and the chosen categories include this market.
  const isEnabled = computed(() => currentView.value === 'remote' && isCurseforgeActive.value && hasCurseforge.value && isAsked.value)
  // An unset sort counts as index 0, relevance, which has no name at CurseForge, so no sort field
  // is given.
  const order = computed(() => MARKET_SORTS[sort.value ?? 0]?.curseforge)

  const search = usePagedSearch(
    async (index, signal) => {
      // The other loaders whose mods would also run are gathered only once a loader is chosen.
      const types = getLoaderTypes(modLoader.value && getSearchedLoaders(model))
      // A single loader type goes into `modLoaderType`; two or more go into `modLoaderTypes` by
      // their enum names. With none, both stay undefined.
      const options = {
        classId,
        sortField: order.value,
        modLoaderType: types.length === 1 ? types[0] : undefined,
        modLoaderTypes: types.length > 1 ? types.map((type) => ModLoaderType[type]) : undefined,
        gameVersion: gameVersion.value,
        searchFilter: keyword.value,
        categoryId: curseforgeCategory.value,
        pageSize: PAGE_SIZE,
        index,
      }
      const { data, pagination } = await curseforgeClient.searchMods(options, signal)
      // The limit is the number of results received, not the page size: a last page with 7
      // projects reports 7.
      return { data, total: pagination.totalCount, offset: pagination.index, limit: pagination.resultCount }
    },
    () => isEnabled.value,
    () => JSON.stringify([keyword, modLoader, curseforgeCategory, order, gameVersion].map(({ value }) => value)),
  )

  return {
    ...search,
    entries: computed(() => search.result.value?.data.map(createCurseforgeEntry) ?? []),
    /** Searches again whenever a filter changes, while the calling page is open. */
    effect: () => watch([keyword, modLoader, curseforgeCategory, order, gameVersion, isEnabled], search.onSearch, { immediate: true }),
  }
}
