import { computed } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { QueryConverters, type QueryConverter } from '../content/syncRouteQuery.ts'
import { getQueryText, replaceQuery } from '../shell/page/useQueryString.ts'

/** The search text and filters are part of the page's URL, so they are still there when the user returns from a modpack. */
export function useStoreFilters() {
  const route = useRoute()
  const router = useRouter()
  const useFilter = <Value>(key: string, { fromQuery, toQuery }: QueryConverter<Value>, changes = {}) =>
    computed({
      get: () => fromQuery(getQueryText(route.query[key]) ?? ''),
      set: (value) => void replaceQuery(router, { [key]: toQuery(value), ...changes }),
    })
  // A changed search starts with its first page.
  const restart = { page: '1' }
  const { string, number, stringList } = QueryConverters
  return {
    keyword: useFilter('query', string, restart),
    gameVersion: useFilter('gameVersion', string, restart),
    modLoaders: useFilter('modLoaders', stringList, restart),
    modrinthCategories: useFilter('modrinthCategories', stringList, restart),
    curseforgeCategory: useFilter('curseforgeCategory', number, restart),
    sort: useFilter('sort', string, restart),
    page: useFilter('page', { fromQuery: (text) => Number(text) || 1, toQuery: String }),
  }
}

export type StoreFilters = ReturnType<typeof useStoreFilters>
