/*
 * Feeds the worlds of an instance and those of the shared folder into one project search. Both
 * lists are mapped to entries inside a computed, so a change in either ref reaches the search
 * result without another call. The injection key takes its type from the function's return value,
 * so the two cannot drift apart.
 */
import { computed, type InjectionKey, type Ref } from 'vue'
import { createLocalEntry } from '../content/ProjectEntry.ts'
import { useProjectSearch, type MarketSearch } from '../content/useProjectSearch.ts'
import type { SearchModel } from '../content/useSearchModel.ts'
import type { SaveFile } from '../instance/content/useInstanceSave.ts'

type SaveSearch = ReturnType<typeof useSaveSearch>
export const kSaveSearch: InjectionKey<SaveSearch> = Symbol('kSaveSearch')

/** The list of the worlds page: those of the instance, and those in the shared folder that it could use. */
export function useSaveSearch(saves: Ref<SaveFile[]>, sharedSaves: Ref<SaveFile[]>, model: SearchModel, market?: MarketSearch<SaveFile>) {
  const all = computed(() => [...saves.value, ...sharedSaves.value].map(describeSave))
  return useProjectSearch<SaveFile>(model, { all, market, sortKey: 'savesSort' })
}

/**
 * The path is the id, so two worlds with the same name in different folders remain separate
 * entries.
 */
const describeSave = (save: SaveFile) =>
  createLocalEntry<SaveFile>({
    id: save.path,
    icon: save.icon,
    title: save.name,
    description: save.levelName,
    disabled: !save.enabled,
    installed: [save],
    files: [save],
  })
