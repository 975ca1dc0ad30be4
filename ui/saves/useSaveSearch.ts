import { computed, type InjectionKey, type Ref } from 'vue'
import type { InstanceSaveMetadata } from '#shared/saves/Save'
import { createLocalEntry } from '../content/ProjectEntry.ts'
import type { ProjectFile } from '../content/ProjectFile.ts'
import { useProjectSearch, type MarketSearch } from '../content/useProjectSearch.ts'
import type { SearchModel } from '../content/useSearchModel.ts'

export type SaveSearch = ReturnType<typeof useSaveSearch>
export const kSaveSearch: InjectionKey<SaveSearch> = Symbol('kSaveSearch')

/** A world, as the worlds page lists it. */
export type SaveFile = InstanceSaveMetadata & ProjectFile

/** The list of the worlds page. */
export function useSaveSearch(saves: Ref<SaveFile[]>, sharedSaves: Ref<SaveFile[]>, model: SearchModel, market?: MarketSearch<SaveFile>) {
  const own = computed(() => saves.value.map(describeSave))
  const { keyword } = model
  const found = computed(() => own.value.filter(({ title }) => title.toLowerCase().includes(keyword.value.toLowerCase())))
  const all = computed(() => [...sharedSaves.value.map(describeSave), ...own.value])
  return useProjectSearch<SaveFile>(model, { all, found, market, sortKey: 'savesSort' })
}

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
