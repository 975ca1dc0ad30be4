import { computed } from 'vue'
import { useI18n } from 'vue-i18n'
import { ModsSearchSortField } from '#shared/market/curseforge'

const { TotalDownloads, Popularity, LastUpdated } = ModsSearchSortField

/**
 * Sort orders for the search in the markets, with each market's own name for them. Without a name, the market's default applies.
 * The store remembers the `value` of the chosen one, and the other pages its index in this list.
 */
export const MARKET_SORTS = [
  { value: 'relevance', text: 'modrinth.sort.relevance', icon: 'tarq:sortByAlpha', modrinth: 'relevance' },
  { value: 'downloads', text: 'modrinth.sort.downloads', icon: 'tarq:download', modrinth: 'downloads', curseforge: TotalDownloads },
  { value: 'popularity', text: 'modrinth.sort.follows', icon: 'tarq:star', modrinth: 'follows', curseforge: Popularity },
  { value: 'updated', text: 'modrinth.sort.updated', icon: 'tarq:updated', modrinth: 'updated', curseforge: LastUpdated },
  { value: 'created', text: 'modrinth.sort.newest', icon: 'tarq:created', modrinth: 'newest', curseforge: LastUpdated },
]

export function useModrinthSortOptions() {
  const { t } = useI18n()
  return computed(() => MARKET_SORTS.map(({ value, text, icon }) => ({ text: t(text), icon, value })))
}
