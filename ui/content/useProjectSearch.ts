import { useLocalStorage } from '@vueuse/core'
import { computed, type Ref } from 'vue'
import type { ProjectFile } from '../instance/content/ProjectFile.ts'
import { mergeProjectEntries } from './mergeProjectEntries.ts'
import type { ProjectEntry } from './ProjectEntry.ts'
import { rankByKeyword } from './rankByKeyword.ts'
import type { SearchModel } from './useSearchModel.ts'

/** What the markets have to add to a page's list. */
export interface MarketSearch<File extends ProjectFile> {
  /** What they found, in the order to show. */
  results: Readonly<Ref<ProjectEntry<File>[]>>
  /** Changes when these answer another question, and not when there are only more of them. */
  answers: Readonly<Ref<number>>
  /** What the user follows there. Worlds have none. */
  favorites?: Ref<ProjectEntry<File>[]>
  loading: Ref<boolean>
  error: Ref<unknown>
  loadMore(): void
  /** Searches once more, after an error. */
  retry(): void
  /** Searches whenever the search model changes, for as long as the page that calls it is open. */
  effect(): void
}

interface Sources<File extends ProjectFile> {
  /** All that is on the disk. */
  all: Ref<ProjectEntry<File>[]>
  /** What of it fits the keyword. Without this, the titles decide. */
  found?: Ref<ProjectEntry<File>[]>
  /** What is left out without the markets. */
  market?: MarketSearch<File>
  /** Where the page keeps how its list is sorted. */
  sortKey: string
}

/** The list of a page: one entry for each project, whether it is on the disk or in a market. */
export function useProjectSearch<File extends ProjectFile>(model: SearchModel, { found, all, market, sortKey }: Sources<File>) {
  const { keyword, currentView } = model
  const fitting = computed(() => {
    const text = keyword.value.trim().toLowerCase().normalize()
    // In names from a Mac, an accent is a letter of its own.
    return found?.value ?? all.value.filter(({ title }) => title.toLowerCase().normalize().includes(text))
  })

  const items = computed(() => {
    if (currentView.value === 'remote') return mergeProjectEntries(market?.results.value ?? [], all.value)
    const shown = (currentView.value === 'favorite' && market?.favorites?.value) || fitting.value
    return rankByKeyword(keyword.value, mergeProjectEntries(shown, all.value))
  })
  return {
    items,
    loading: computed(() => !!market?.loading.value),
    error: computed(() => market?.error.value),
    loadMore: () => market?.loadMore(),
    retry: () => market?.retry(),
    /** Searches for as long as the page that calls it is open. */
    effect(getDefaultLoader?: () => string | undefined) {
      model.effect(getDefaultLoader)
      market?.effect()
    },
    /** How the list is sorted, as the user chose it. Empty for not at all. */
    sortBy: useLocalStorage(sortKey, ''),
  }
}
