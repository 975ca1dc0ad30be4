/*
 * Combines a local search for mods with a market search, both driven by one `SearchModel`, into
 * the model of a mod list. Local results are fed into the project search, whose members are then
 * returned with localized items and a wider loading state. Calling `effect()` hands control to the
 * effects of both searches.
 */
import { useLocalStorage } from '@vueuse/core'
import { computed, type InjectionKey, type Ref } from 'vue'
import type { RuntimeVersions } from '#shared/instances/Instance'
import { useProjectSearch, type MarketSearch } from '../content/useProjectSearch.ts'
import type { SearchModel } from '../content/useSearchModel.ts'
import type { ModFile } from '../instance/mods/ModFile.ts'
import type { InstanceMods } from '../instance/mods/useInstanceMods.ts'
import { getModrinthLoaders } from '../market/loaders.ts'
import { useLocalizedEntries } from '../market/search/useNamedProjects.ts'
import { useKept } from '../shell/page/useKept.ts'
import type { ModFilter } from './listMods.ts'
import { useLocalModsSearch } from './useLocalModsSearch.ts'

type ModsSearch = ReturnType<typeof useModsSearch>
export const kModsSearch: InjectionKey<ModsSearch> = Symbol('ModsSearch')

export function useModsSearch(
  path: Ref<string>,
  runtime: Ref<RuntimeVersions>,
  { mods, isValidating }: InstanceMods,
  model: SearchModel,
  market: MarketSearch<ModFile> | undefined,
  locale: () => string | undefined,
) {
  const local = useLocalModsSearch(path, runtime, mods, model)
  const search = useProjectSearch<ModFile>(model, {
    found: local.instances,
    all: computed(() => [...local.cached.value, ...local.instancesAll.value]),
    // Mods in other instances are listed with the markets' results, as they can be installed from there.
    market: market && { ...market, results: computed(() => [...market.results.value, ...local.cached.value]) },
    sortKey: 'modSort',
  })
  const localFilter = useKept<ModFilter | undefined>(() => ['modFilter', path.value], undefined)

  // The spread comes first so that the members below replace those of the same name. `search` is a
  // joined text: the query "abc" without a filter gives "abc,", and the filter only changes it in
  // the local view.
  return {
    ...search,
    items: useLocalizedEntries(search.items, locale),
    search: computed(() => [search.search.value, model.currentView.value === 'local' ? localFilter.value : ''].join()),
    loading: computed(() => search.loading.value || local.loadingCached.value || isValidating.value),
    localFilter,
    denseView: useLocalStorage('mod-dense-view', false),
    groupInstalled: useLocalStorage('mod-group-installed', true),
    // Clears the filter of the current path too, so one that was kept earlier does not outlast
    // this call.
    effect() {
      search.effect(() => getModrinthLoaders(runtime.value)[0])
      local.effect()
      localFilter.value = undefined
    },
  }
}
