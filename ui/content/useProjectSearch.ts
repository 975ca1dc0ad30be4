import { useLocalStorage } from '@vueuse/core'
import { computed, type Ref } from 'vue'
import type { ProjectFile } from '../instance/content/ProjectFile.ts'
import { mergeProjectEntries } from './mergeProjectEntries.ts'
import type { ProjectEntry } from './ProjectEntry.ts'
import { rankByKeyword } from './rankByKeyword.ts'
import type { SearchModel } from './useSearchModel.ts'

export interface MarketSearch<File extends ProjectFile> {
  results: Readonly<Ref<ProjectEntry<File>[]>>
  /** Search parameters that led to `results`. Both stay until the next search is answered. */
  answered: Readonly<Ref<string>>
  /** Projects that the user follows at Modrinth, or those of the chosen collection. Missing for worlds. */
  favorites?: Ref<ProjectEntry<File>[]>
  loading: Ref<boolean>
  error: Ref<unknown>
  loadMore(): void
  retry(): void
  /** Titles of installed files at the markets, by the files' paths. */
  titles: Readonly<Ref<ReadonlyMap<string, string>>>
  /**
   * Searches whenever the search model changes, while the calling page is open.
   * @param getFiles returns the files whose titles are needed
   */
  effect(getFiles: () => ProjectFile[]): void
}

interface Sources<File extends ProjectFile> {
  /** Entries of all local files. */
  all: Ref<ProjectEntry<File>[]>
  /** Local entries that match the keyword. Without them, the keyword is looked for in the titles of `all`. */
  found?: Ref<ProjectEntry<File>[]>
  /** The search in the markets. Missing when only local files are searched. */
  market?: MarketSearch<File>
  /** Name under which the page's sort order is kept in the local storage. */
  sortKey: string
}

const noFiles: ProjectFile[] = []

/** The list of a page, with one entry for each project, whether it is installed or from a market. */
export function useProjectSearch<File extends ProjectFile>(model: SearchModel, { found, all, market, sortKey }: Sources<File>) {
  const { keyword, currentView, selectedCollection } = model
  /** Sort order of the installed projects that the user has chosen; empty for none. */
  const sortBy = useLocalStorage(sortKey, '')
  const fitting = computed(() => {
    if (found) return found.value
    const text = keyword.value.trim().toLowerCase().normalize()
    // Whether a title contains the keyword. Names from macOS may have accents as separate characters, so normalize them.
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
    /** Identifies the search that `items` belong to. Does not change with more results, or when something is installed. */
    search: computed(() =>
      currentView.value === 'remote' ? (market?.answered.value ?? '') : [keyword, sortBy, selectedCollection].map(({ value }) => value).join(),
    ),
    loading: computed(() => !!market?.loading.value),
    error: computed(() => market?.error.value),
    loadMore: () => market?.loadMore(),
    retry: () => market?.retry(),
    /** Connects the search with the URL, and searches the markets, while the calling page is open. */
    effect(getDefaultLoader?: () => string | undefined) {
      model.effect(getDefaultLoader)
      // The markets' titles are not needed to search for a single letter, which nearly all of them contain.
      market?.effect(() => (found || keyword.value.length < 2 ? noFiles : all.value.flatMap(({ installed }) => installed)))
    },
    sortBy,
  }
}
