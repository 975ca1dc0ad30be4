import { computed, onScopeDispose, ref, type InjectionKey, type Ref } from 'vue'
import { useRoute, useRouter, type LocationQuery } from 'vue-router'
import type { RuntimeVersions } from '#shared/instances/Instance'
import { useKept } from '../shell/page/useKept.ts'
import { getQueryText } from '../shell/page/useQueryString.ts'
import { QueryConverters, syncRouteQuery } from './syncRouteQuery.ts'

export type SearchModel = ReturnType<typeof useSearchModel>
export const kSearchModel: InjectionKey<SearchModel> = Symbol('SearchModel')

/** What a page shows: what is on the disk, what the markets have, or what the user follows there. */
export type SearchView = 'local' | 'remote' | 'favorite'

/**
 * What the user looks for on the mods page and its siblings. It stands in the address of the page, and starts anew with
 * each of them.
 *
 * @param views what there is to show; an address that asks for anything else shows what is on the disk
 * @param game the path of the instance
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
  /** The id of a collection of the user's, or "followed". */
  const selectedCollection = ref<string>()

  const currentView = computed(() => views.find((view) => view === shown.value) ?? 'local')

  const page = ref('')
  const lastKeyword = useKept(() => ['keyword', game.value, page.value, currentView.value], '')
  /** What the user wants to see on the page. */
  const source = computed({
    get: () => shown.value,
    set(view) {
      if (view === shown.value) return
      // What is not installed is looked for in the markets. The word moves there: left behind, it would hide what the user comes
      // back with, which need not bear the word that it was found by.
      const isTakenAlong = view === 'remote' && !!keyword.value
      lastKeyword.value = isTakenAlong ? '' : keyword.value
      shown.value = view
      if (!isTakenAlong) keyword.value = lastKeyword.value
    },
  })

  /**
   * Binds the search to the address of the page that calls it, for as long as it is open.
   *
   * @param getDefaultLoader the mod loader that is looked for when the address names none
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
    // A link to another page or game, or to this page anew, takes the word out of the address.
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
