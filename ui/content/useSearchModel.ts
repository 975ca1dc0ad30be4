import { computed, onScopeDispose, ref, type InjectionKey, type Ref } from 'vue'
import { useRoute, useRouter, type LocationQuery } from 'vue-router'
import type { RuntimeVersions } from '#shared/instances/Instance'
import { useKept } from '../shell/page/useKept.ts'
import { getQueryText } from '../shell/page/useQueryString.ts'
import { QueryConverters, syncRouteQuery } from './syncRouteQuery.ts'

export type SearchModel = ReturnType<typeof useSearchModel>
export const kSearchModel: InjectionKey<SearchModel> = Symbol('SearchModel')

/** What a page's list shows: local files, the markets, or what the user follows there. */
export type SearchView = 'local' | 'remote' | 'favorite'

/**
 * Search parameters of the pages for mods, packs and worlds. They are part of the page's URL, and each page starts with new ones.
 * @param views supported views; if the URL contains another one, local files are shown
 * @param game path of the instance
 */
export function useSearchModel(runtime: Ref<RuntimeVersions>, views: readonly SearchView[] = ['local'], game: Ref<string> = ref('')) {
  const keyword = ref('')
  const gameVersion = ref('')
  const modLoader = ref<string>()
  const modrinthCategories = ref<string[]>([])
  const curseforgeCategory = ref<number>()
  const sort = ref<number | undefined>(0)
  const isCurseforgeActive = ref(true)
  const isModrinthActive = ref(true)
  const shown = ref('local')
  /** Id of the user's collection at Modrinth that is shown, or "followed" for the projects that the user follows. */
  const selectedCollection = ref<string>()

  const currentView = computed(() => views.find((view) => view === shown.value) ?? 'local')

  const page = ref('')
  const lastKeyword = useKept(() => ['keyword', game.value, page.value, currentView.value], '')
  /** The view that the user has chosen. Changing it also changes the keyword. */
  const source = computed({
    get: () => shown.value,
    set(view) {
      if (view === shown.value) return
      // When the user opens the search in the markets, it starts with the keyword of the previous view. That view then loses its
      // keyword, which might hide a project that was just installed: its title need not contain the keyword.
      const isTakenAlong = view === 'remote' && !!keyword.value
      lastKeyword.value = isTakenAlong ? '' : keyword.value
      shown.value = view
      if (!isTakenAlong) keyword.value = lastKeyword.value
    },
  })

  /**
   * Connects the search with the URL while the calling page is open.
   * @param getDefaultLoader returns the mod loader to search for when the URL contains none
   */
  function effect(getDefaultLoader: () => string | undefined = () => undefined) {
    page.value = useRoute().path
    syncRouteQuery('keyword', keyword, '', QueryConverters.string)
    syncRouteQuery('gameVersion', gameVersion, () => runtime.value.minecraft, QueryConverters.string)
    syncRouteQuery('modLoader', modLoader, getDefaultLoader, QueryConverters.optionalString)
    syncRouteQuery('modLoaders', modrinthCategories, () => [], QueryConverters.stringList)
    syncRouteQuery('curseforgeCategory', curseforgeCategory, undefined, QueryConverters.number)
    syncRouteQuery('sort', sort, 0, QueryConverters.number)
    syncRouteQuery('curseforgeActive', isCurseforgeActive, true, QueryConverters.boolean)
    syncRouteQuery('modrinthActive', isModrinthActive, true, QueryConverters.boolean)
    syncRouteQuery('source', shown, 'local', QueryConverters.string)
    selectedCollection.value = undefined
    // Remember the keyword when a link leaves the view: links to another page or instance, or to this page, remove it from the URL.
    const remember = ({ query }: { query: LocationQuery }) => {
      if ((getQueryText(query.source) ?? 'local') !== shown.value) lastKeyword.value = keyword.value
    }
    onScopeDispose(useRouter().beforeEach(remember))
  }

  return {
    keyword,
    gameVersion,
    modLoader,
    modLoaders: computed(() => (modLoader.value ? [modLoader.value] : [])),
    modrinthCategories,
    curseforgeCategory,
    sort,
    isCurseforgeActive,
    isModrinthActive,
    source,
    currentView,
    selectedCollection,
    effect,
  }
}
