/*
 * Builds the searchable list of shader packs from local files, optionally joined by a market
 * search. The files are grouped into entries first, then each entry gets its disabled state from
 * the files it holds, all within one computed that follows the ref.
 */
import { computed, type InjectionKey, type Ref } from 'vue'
import { groupLocalFiles } from '../content/groupLocalFiles.ts'
import { useProjectSearch, type MarketSearch } from '../content/useProjectSearch.ts'
import type { SearchModel } from '../content/useSearchModel.ts'
import type { ProjectFile } from '../instance/content/ProjectFile.ts'
import { basename } from '../shell/util/basename.ts'

type ShaderPackSearch = ReturnType<typeof useShaderPackSearch>
export const kShaderPackSearch: InjectionKey<ShaderPackSearch> = Symbol('ShaderPackSearch')

export function useShaderPackSearch(shaderPacks: Ref<ProjectFile[]>, model: SearchModel, market?: MarketSearch<ProjectFile>) {
  // One enabled file is enough: an entry with two files, one of them enabled, is not disabled.
  const all = computed(() =>
    groupLocalFiles(shaderPacks.value, describeShaderPack).map((entry) => ({
      ...entry,
      disabled: !entry.installed.some(({ enabled }) => enabled),
    })),
  )
  return useProjectSearch(model, { all, market, sortKey: 'shaderPackSort' })
}

/**
 * The file name without its folder is the only source for the id and the texts.
 */
function describeShaderPack({ path }: ProjectFile) {
  const name = basename(path)
  return { id: name, title: name, description: name }
}
