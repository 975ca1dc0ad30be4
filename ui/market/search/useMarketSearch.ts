/*
 * Combines the separate searches into one `MarketSearch` for each page. All kinds share the same
 * model and account, so a changed filter reaches each of them. Entries from Modrinth, CurseForge
 * and the translated names are joined and passed through `useSteadyList`, whose items are the
 * results shown; favorites stay apart from that list. The filters are watched once a page calls
 * `effect`.
 */
import { computed, shallowRef, type Ref } from 'vue'
import { CurseforgeClassId } from '#shared/market/curseforge'
import type { ModrinthProjectType } from '#shared/market/modrinth'
import type { MarketSearch } from '../../content/useProjectSearch.ts'
import type { SearchModel } from '../../content/useSearchModel.ts'
import type { ProjectFile } from '../../instance/content/ProjectFile.ts'
import type { ResourcePackFile } from '../../instance/content/ResourcePackFile.ts'
import type { SaveFile } from '../../instance/content/useInstanceSave.ts'
import type { ModFile } from '../../instance/mods/ModFile.ts'
import type { ModrinthAuthenticatedApi } from '../account/useModrinthAuthenticatedApi.ts'
import { useMarketTitles } from '../useProjectSummary.ts'
import { useSteadyList } from '../useSteadyList.ts'
import { useCurseforgeSearch } from './useCurseforgeSearch.ts'
import { useFavoriteSearch } from './useFavoriteSearch.ts'
import { useModrinthSearch } from './useModrinthSearch.ts'
import { useNamedProjects } from './useNamedProjects.ts'
import { joinPages } from './usePagedSearch.ts'

interface Sources {
  model: SearchModel
  account: ModrinthAuthenticatedApi
  hasCurseforge: Ref<boolean>
}

interface Kind {
  /** Type of the projects at Modrinth. Missing for worlds, as Modrinth has none. */
  modrinth?: ModrinthProjectType
  curseforge: CurseforgeClassId
  /** Loaders to search for, in place of the mod loader that the user has chosen. */
  loaders?: string[]
  /** Whether projects are also found by their translated names. */
  isNamed?: boolean
}

/** The searches in the markets for all pages. Each starts when its page opens. */
export const useMarketSearches = (sources: Sources) => ({
  mods: useMarketSearch<ModFile>({ modrinth: 'mod', curseforge: CurseforgeClassId.mod, isNamed: true }, sources),
  resourcePacks: useMarketSearch<ResourcePackFile>({ modrinth: 'resourcepack', curseforge: CurseforgeClassId.resourcePack }, sources),
  shaderPacks: useMarketSearch<ProjectFile>({ modrinth: 'shader', curseforge: CurseforgeClassId.shaderPack, loaders: ['optifine', 'iris'] }, sources),
  saves: useMarketSearch<SaveFile>({ curseforge: CurseforgeClassId.world }, sources),
})

/** Searches the markets for one kind of projects. If one market fails, the results of the other are still shown. */
function useMarketSearch<File extends ProjectFile>(kind: Kind, { model, account, hasCurseforge }: Sources): MarketSearch<File> {
  // A kind without a type at Modrinth, such as worlds, leaves this and `favorites` undefined,
  // hence the optional chaining below.
  const modrinth = kind.modrinth && useModrinthSearch(kind.modrinth, model, kind.loaders)
  const curseforge = useCurseforgeSearch(kind.curseforge, model, hasCurseforge)
  const named = kind.isNamed ? useNamedProjects(model, hasCurseforge) : undefined
  const favorites = kind.modrinth && useFavoriteSearch(kind.modrinth, model, account)

  // Each source that is absent counts as an empty list, so the others are joined all the same.
  const results = computed(() => joinPages(modrinth?.entries.value ?? [], curseforge.entries.value, named?.entries.value ?? []))
  const question = [model.keyword, model.gameVersion, model.modLoader, model.modrinthCategories, model.curseforgeCategory, model.sort]
  // Only the two market searches count here. The lookup by translated names is left out, and
  // favorites are added to `loading` below.
  const isSearching = computed(() => !!modrinth?.loading.value || curseforge.loading.value)
  const showsFavorites = computed(() => model.currentView.value === 'favorite')

  const { items, answered } = useSteadyList(results, isSearching, question)

  // Replace the whole map to update the titles: a shallow ref does not notice entries being added
  // to the map it holds.
  const titles = shallowRef<ReadonlyMap<string, string>>(new Map())

  // `error` follows the view. Among favorites, the account's error comes before that of the
  // collection; elsewhere Modrinth's comes before CurseForge's, so if both markets fail, only
  // Modrinth's is reported.
  return {
    results: items,
    answered,
    favorites: favorites?.entries,
    loading: computed(() => isSearching.value || !!favorites?.loading.value),
    error: computed(() => (showsFavorites.value ? (account.userError.value ?? favorites?.error.value) : (modrinth?.error.value ?? curseforge.error.value))),
    // Both markets are asked for more at once, as each keeps its own position in its results.
    loadMore() {
      modrinth?.loadMore()
      curseforge.loadMore()
    },
    retry() {
      // The favorites view retries the collection only if that request failed, but turns to the
      // account in either case. It returns before the market searches, which are not repeated.
      if (showsFavorites.value) {
        if (favorites?.error.value) void favorites.retry()
        // The empty `catch` prevents an unhandled rejection; the error shown for the account is
        // read from `userError` instead.
        return void account.interact().catch(() => {})
      }
      modrinth?.onSearch()
      curseforge.onSearch()
    },
    titles,
    // Call this during the setup of the page: the watchers started here then belong to that
    // component, and Vue stops them when it is unmounted.
    effect(getFiles) {
      useMarketTitles(getFiles, (found) => (titles.value = found))
      modrinth?.effect()
      curseforge.effect()
      named?.effect()
    },
  }
}
