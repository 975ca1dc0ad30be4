/*
 * Lists the projects that the user follows, or those of one collection, narrowed by type and
 * title. Followed projects come ready from the account, while a collection holds only ids, whose
 * projects are fetched through the cache. The keyword is applied here to the whole list, so typing
 * sends no request.
 */
import { computed } from 'vue'
import type { ModrinthProjectType } from '#shared/market/modrinth'
import type { SearchModel } from '../../content/useSearchModel.ts'
import { useCachedFetch } from '../../shell/cache/fetchCache.ts'
import type { ModrinthAuthenticatedApi } from '../account/useModrinthAuthenticatedApi.ts'
import { modrinthClient } from '../clients.ts'
import { createModrinthProjectEntry } from './marketEntries.ts'

/** Projects that the user follows at Modrinth, or has added to a collection. */
export function useFavoriteSearch(
  projectType: ModrinthProjectType,
  { keyword, currentView, selectedCollection }: SearchModel,
  { follows, collections, isValidatingFollows }: ModrinthAuthenticatedApi,
) {
  // Undefined outside the favorites view, which leaves the key below undefined too.
  const collection = computed(() => (currentView.value === 'favorite' ? collections.value?.find(({ id }) => id === selectedCollection.value) : undefined))
  const { data, error, isValidating, mutate } = useCachedFetch({
    // The key contains the projects of the collection, as the user may change them.
    key: () => (collection.value?.projects.length ? `/collections/${collection.value.id}/${collection.value.projects.join()}` : undefined),
    fetcher: (signal) => modrinthClient.getProjects(collection.value!.projects, signal),
  })

  // Having nothing selected counts as choosing the followed projects.
  const isFollowed = computed(() => !selectedCollection.value || selectedCollection.value === 'followed')
  const entries = computed(() => {
    // An empty collection gives no entries, whatever `data` holds at that time.
    const projects = (isFollowed.value ? follows.value : collection.value?.projects.length ? data.value : undefined) ?? []
    // A keyword of nothing but spaces is trimmed away and matches every title.
    const text = keyword.value.trim().toLowerCase()
    return projects.filter(({ project_type: type, title }) => type === projectType && title.toLowerCase().includes(text)).map(createModrinthProjectEntry)
  })
  return {
    entries,
    loading: computed(() => currentView.value === 'favorite' && (isValidating.value || isValidatingFollows.value)),
    error,
    retry: () => mutate(),
  }
}
