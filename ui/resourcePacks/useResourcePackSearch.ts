/*
 * Feeds the enabled and disabled packs, grouped into entries, into the shared project search,
 * together with the market if there is one.
 */
import { computed, type InjectionKey, type Ref } from 'vue'
import { groupLocalFiles } from '../content/groupLocalFiles.ts'
import { useProjectSearch, type MarketSearch } from '../content/useProjectSearch.ts'
import type { SearchModel } from '../content/useSearchModel.ts'
import type { ResourcePackFile } from '../instance/content/ResourcePackFile.ts'

type ResourcePackSearch = ReturnType<typeof useResourcePackSearch>
export const kResourcePackSearch: InjectionKey<ResourcePackSearch> = Symbol('ResourcePackSearch')

/** The list of the resource packs page: enabled packs in the game's order, and then the others. */
export function useResourcePackSearch(
  enabled: Ref<ResourcePackFile[]>,
  disabled: Ref<ResourcePackFile[]>,
  model: SearchModel,
  market?: MarketSearch<ResourcePackFile>,
) {
  // Enabled packs have to come first, as their order carries meaning.
  const all = computed(() => groupLocalFiles([...enabled.value, ...disabled.value], describePack))
  return useProjectSearch<ResourcePackFile>(model, { all, market, sortKey: 'resourcePackSort' })
}

/**
 * Only a leading "file/" is cut from the title: "file/a.zip" becomes "a.zip". A description that
 * is not a string goes to `descriptionTextComponent`, and the plain one is then empty.
 */
function describePack({ id, name, icon, description }: ResourcePackFile) {
  const isText = typeof description === 'string'
  return {
    id,
    title: name.replace(/^file\//, ''),
    icon,
    description: isText ? description : '',
    descriptionTextComponent: isText ? undefined : description,
  }
}
