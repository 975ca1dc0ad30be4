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
  /** What these were found by. They stay until the next search has an answer. */
  answered: Readonly<Ref<string>>
  /** What the user follows there. Worlds have none. */
  favorites?: Ref<ProjectEntry<File>[]>
  loading: Ref<boolean>
  error: Ref<unknown>
  loadMore(): void
  /** Searches once more, after an error. */
  retry(): void
  /** What the rows of files are called there, by the paths of the files. */
  titles: Readonly<Ref<ReadonlyMap<string, string>>>
  /**
   * Searches whenever the search model changes, for as long as the page that calls it is open.
   * @param getFiles whose titles are needed
   */
  effect(getFiles: () => ProjectFile[]): void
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

const noFiles: ProjectFile[] = []

/** The list of a page: one entry for each project, whether it is on the disk or in a market. */
export function useProjectSearch<File extends ProjectFile>(model: SearchModel, { found, all, market, sortKey }: Sources<File>) {
  const { keyword, currentView, selectedCollection } = model
  /** How the list is sorted, as the user chose it. Empty for not at all. */
  const sortBy = useLocalStorage(sortKey, '')
  const fitting = computed(() => {
    if (found) return found.value
    const text = keyword.value.trim().toLowerCase().normalize()
    // In names from a Mac, an accent is a letter of its own.
    const fits = (title = '') => title.toLowerCase().normalize().includes(text)
    return all.value.filter(({ title, installed }) => fits(title) || installed.some(({ path }) => fits(market?.titles.value.get(path))))
  })

  const items = computed(() => {
    if (currentView.value === 'remote') return mergeProjectEntries(market?.results.value ?? [], all.value)
    const shown = (currentView.value === 'favorite' && market?.favorites?.value) || fitting.value
    return rankByKeyword(keyword.value, mergeProjectEntries(shown, all.value))
  })
  return {
    items,
    /** Names what the list was looked for by. With more results, or once something is installed, it is still the same. */
    search: computed(() =>
      currentView.value === 'remote' ? (market?.answered.value ?? '') : [keyword, sortBy, selectedCollection].map(({ value }) => value).join(),
    ),
    loading: computed(() => !!market?.loading.value),
    error: computed(() => market?.error.value),
    loadMore: () => market?.loadMore(),
    retry: () => market?.retry(),
    /** Searches for as long as the page that calls it is open. */
    effect(getDefaultLoader?: () => string | undefined) {
      model.effect(getDefaultLoader)
      // A single letter is in nearly every title.
      market?.effect(() => (found || keyword.value.length < 2 ? noFiles : all.value.flatMap(({ installed }) => installed)))
    },
    sortBy,
  }
}
