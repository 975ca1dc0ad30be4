/*
 * Loads the modpack lists of the store: two shelves and a search that follows the filters. Each
 * list asks the markets separately through the fetch cache, converts the answers to store items
 * and interleaves them. The results then pass through `useSteadyList`, together with a flag that
 * says whether answers are still awaited. In the search, filter changes alter the cache keys, and
 * the keyword does so only after a delay. FTB takes a second step, since its search yields only
 * ids.
 */
import { refDebounced } from '@vueuse/core'
import { computed, inject, ref, shallowRef, watch, watchEffect, type Ref } from 'vue'
import { CurseforgeClassId, ModLoaderType, ModsSearchSortField, type CurseforgeMod } from '#shared/market/curseforge'
import type { FTBModpackManifest } from '#shared/market/ftb'
import type { ModrinthSearchHit } from '#shared/market/modrinth'
import { getSearchedMarkets } from '../market/categories/getSearchedMarkets.ts'
import { curseforgeClient, ftbClient, modrinthClient } from '../market/clients.ts'
import { createModrinthSearch, getModrinthFacets } from '../market/createModrinthSearch.ts'
import { useFTBModpackManifest } from '../market/ftb.ts'
import { getLoaderTypes } from '../market/loaders.ts'
import { MARKET_SORTS } from '../market/search/sortOptions.ts'
import { useSteadyList } from '../market/useSteadyList.ts'
import { getCached, getQueryKey, kFetchCacheConfig, useCachedFetch } from '../shell/cache/fetchCache.ts'
import { useMarketKeys } from '../shell/models/useMarketKeys.ts'
import { fromCurseforge, fromFTB, fromModrinth, interleave, type StoreTexts } from './StoreItem.ts'
import type { StoreFilters } from './useStoreFilters.ts'

/**
 * Used for both Modrinth and CurseForge, so one page number leads to the same offset in both.
 */
const PAGE_SIZE = 10
/**
 * Smaller than the other page size, as each modpack on an FTB page is loaded by itself.
 */
const FTB_PAGE_SIZE = 5
/** Maximum number of pages with CurseForge's search results, as CurseForge returns only the first 10,000. */
const CURSEFORGE_PAGES = 10_000 / PAGE_SIZE

/** Time for which search results are used without a new request, in ms. */
const SEARCH_LIFETIME = 30_000
/** Delay between the user's last key press and the search, in ms. */
const TYPING = 500

const { Featured, LastUpdated } = ModsSearchSortField

/** A list that both markets offer, such as recently updated modpacks. If a market does not answer, its modpacks are missing. */
function useShelf(
  name: string,
  texts: StoreTexts,
  modrinth: { index: string; limit: number },
  curseforge: { sortField: ModsSearchSortField; pageSize: number },
) {
  const { hasCurseforge } = useMarketKeys()
  const { data: hits, error: modrinthError } = useCachedFetch<ModrinthSearchHit[]>({
    key: `/modrinth/${name}`,
    fetcher: async (signal) => (await modrinthClient.searchProjects({ ...modrinth, facets: getModrinthFacets({ projectType: 'modpack' }) }, signal)).hits,
  })
  // There is no key without `hasCurseforge`, and `isAwaited` then leaves CurseForge out, so the
  // shelf does not wait for it.
  const { data: mods, error: curseforgeError } = useCachedFetch<CurseforgeMod[]>({
    key: () => (hasCurseforge.value ? `/curseforge/${name}` : undefined),
    fetcher: async (signal) => (await curseforgeClient.searchMods({ ...curseforge, classId: CurseforgeClassId.modpack }, signal)).data,
  })
  // A market without data counts as an empty list, so the other one's modpacks can be shown alone.
  const items = computed(() =>
    interleave(
      (hits.value ?? []).map((hit) => fromModrinth(hit, texts)),
      (mods.value ?? []).map((mod) => fromCurseforge(mod, texts)),
    ),
  )
  // An error ends the wait just as data does. Otherwise one failing market would keep the shelf
  // waiting.
  const isAwaited = computed(() => (!hits.value && !modrinthError.value) || (hasCurseforge.value && !mods.value && !curseforgeError.value))
  return { items: useSteadyList(items, isAwaited).items, isAwaited }
}

/**
 * The name becomes part of both cache keys, so each shelf needs its own. Otherwise two shelves
 * would share one cached answer.
 */
export const usePopularModpacks = (texts: StoreTexts) => useShelf('featured', texts, { index: 'follows', limit: 5 }, { sortField: Featured, pageSize: 5 })

export const useRecentModpacks = (texts: StoreTexts) =>
  useShelf('recent_update', texts, { index: 'updated', limit: 24 }, { sortField: LastUpdated, pageSize: 30 })

export function useExplore(filters: StoreFilters, texts: StoreTexts) {
  const { gameVersion, modLoaders, modrinthCategories, curseforgeCategory, sort, page } = filters
  const { hasCurseforge } = useMarketKeys()
  const keyword = refDebounced(filters.keyword, TYPING)
  // Undefined if the URL holds an unknown sort value. Both searches then get no sort order.
  const order = computed(() => MARKET_SORTS.find(({ value }) => value === sort.value))

  const searchModrinth = createModrinthSearch({
    keyword,
    gameVersion,
    categories: modrinthCategories,
    loaders: modLoaders,
    sort: () => order.value?.modrinth,
    projectType: 'modpack',
    pageSize: PAGE_SIZE,
  })
  // Whatever changes the answer has to be in the key, or the cached result of another search would
  // be used. This is the delayed keyword, so typing does not change the key at each press.
  const query = { keyword, page, sort, gameVersion, modLoaders }
  const modrinth = useCachedFetch(
    {
      key: () => getQueryKey('/modrinth/search', { ...query, projectType: 'modpack', categories: modrinthCategories }),
      fetcher: (signal) => searchModrinth((page.value - 1) * PAGE_SIZE, signal),
    },
    { ttl: SEARCH_LIFETIME },
  )

  const curseforge = useCachedFetch(
    {
      // Page 1000 is the last one asked for: its index is 9990, and its 10 results end at 10,000.
      // Later pages have no key.
      key: () =>
        hasCurseforge.value && page.value <= CURSEFORGE_PAGES ? getQueryKey('/curseforge/search', { ...query, category: curseforgeCategory }) : undefined,
      fetcher(signal) {
        // Loaders without a CurseForge type, or with type 0, are dropped, so they do not narrow
        // the search.
        const types = getLoaderTypes(modLoaders.value).filter(Boolean)
        // A single loader is sent as its number, several as a list of enum names. With none, both
        // fields stay undefined.
        const options = {
          classId: CurseforgeClassId.modpack,
          searchFilter: keyword.value,
          modLoaderType: types.length === 1 ? types[0] : undefined,
          modLoaderTypes: types.length > 1 ? types.map((type) => ModLoaderType[type]) : undefined,
          categoryId: curseforgeCategory.value,
          sortField: order.value?.curseforge,
          gameVersion: gameVersion.value || undefined,
          pageSize: PAGE_SIZE,
          index: (page.value - 1) * PAGE_SIZE,
        }
        return curseforgeClient.searchMods(options, signal)
      },
    },
    { ttl: SEARCH_LIFETIME },
  )

  const ftb = useFTBPacks(keyword, page)

  const asked = computed(() => getSearchedMarkets(modrinthCategories.value, curseforgeCategory.value))
  // Whether the search includes FTB's modpacks. FTB's search cannot filter by version of the game or by mod loader.
  const hasPacks = computed(() => asked.value.ftb && !gameVersion.value && !modLoaders.value.length)
  // The requests do not depend on `asked`, so the results of markets that the chosen categories
  // exclude are dropped here.
  const items = computed(() => {
    const hits = (modrinth.data.value?.hits ?? []).map((hit) => fromModrinth(hit, texts))
    const mods = (curseforge.data.value?.data ?? []).map((mod) => fromCurseforge(mod, texts))
    const packs = ftb.packs.value.map((pack) => fromFTB(pack, texts))
    return interleave(asked.value.modrinth ? hits : [], hasPacks.value ? packs : [], asked.value.curseforge ? mods : [])
  })
  // Only markets whose results count can report an error. `filter` removes the false and undefined
  // entries.
  const errors = computed(() =>
    [asked.value.modrinth && modrinth.error.value, asked.value.curseforge && curseforge.error.value, hasPacks.value && ftb.error.value].filter(Boolean),
  )

  // The last comparison covers the typing delay, when the keyword has changed but no request has
  // started yet.
  const isSearching = computed(
    () => modrinth.isValidating.value || curseforge.isValidating.value || ftb.isLoading.value || keyword.value !== filters.keyword.value,
  )

  /** Number of pages of the market with the most results. Unchanged during a search, so that the page buttons stay visible. */
  const pageCount = ref(0)
  // With 95 Modrinth hits, 25,000 CurseForge mods and 12 FTB modpacks, the counts are 10, 1000
  // (capped from 2500) and 3, so there are 1000 pages. A market with fewer pages adds nothing to
  // the later ones.
  watchEffect(() => {
    if (isSearching.value) return
    const hits = asked.value.modrinth ? (modrinth.data.value?.total_hits ?? 0) : 0
    const mods = asked.value.curseforge ? (curseforge.data.value?.pagination.totalCount ?? 0) : 0
    pageCount.value = Math.max(
      Math.ceil(hits / PAGE_SIZE),
      Math.min(Math.ceil(mods / PAGE_SIZE), CURSEFORGE_PAGES),
      hasPacks.value ? Math.ceil(ftb.count.value / FTB_PAGE_SIZE) : 0,
    )
  })

  // Holds the keyword as typed, not the delayed one, so the question changes with the first key
  // press.
  const question = [filters.keyword, page, sort, gameVersion, modLoaders, modrinthCategories, curseforgeCategory]
  const { items: shown, isAnswered } = useSteadyList(items, isSearching, question)
  return {
    items: shown,
    isOutdated: computed(() => isSearching.value && !isAnswered.value),
    pageCount,
    isSearching,
    errors,
    refresh: () => [modrinth, curseforge, ftb].forEach(({ mutate }) => void mutate()),
  }
}

/** FTB's search returns the ids of all results at once. The modpacks of a page are then loaded one by one. */
function useFTBPacks(keyword: Readonly<Ref<string>>, page: Readonly<Ref<number>>) {
  // Has to be read during setup, because `inject` does not work in the later runs of the watcher.
  const config = inject(kFetchCacheConfig)!
  const packs = shallowRef<FTBModpackManifest[]>([])
  const isReading = ref(false)
  // The page is not in the key: one answer holds the ids for all pages, so turning a page needs no
  // new search.
  const { data, isValidating, error, mutate } = useCachedFetch({
    key: () => `/ftb?keyword=${keyword.value}`,
    fetcher: (signal) => (keyword.value ? ftbClient.searchModpacks({ keyword: keyword.value }, signal) : ftbClient.getFeaturedModpacks(signal)),
  })
  watch(
    [data, page],
    async ([result, wanted]) => {
      isReading.value = true
      // Page 2 takes the ids at positions 5 to 9. A page past the end gets an empty list.
      const ids = (result?.packs ?? []).slice(FTB_PAGE_SIZE * (wanted - 1), FTB_PAGE_SIZE * wanted)
      // `allSettled` keeps the rest of the page if a manifest fails to load. The failed modpack is
      // left out.
      const found = await Promise.allSettled(ids.map((id) => getCached(useFTBModpackManifest(id), config)))
      // The search or page has changed during loading. The newer run sets `packs` and ends
      // `isReading`, so this one must touch neither.
      if (result !== data.value || wanted !== page.value) return
      packs.value = found.flatMap((each) => (each.status === 'fulfilled' ? [each.value] : []))
      isReading.value = false
    },
    { immediate: true },
  )
  return {
    packs,
    /** Number of FTB's search results on all pages. */
    count: computed(() => data.value?.packs?.length ?? 0),
    isLoading: computed(() => isValidating.value || isReading.value),
    error,
    mutate,
  }
}
