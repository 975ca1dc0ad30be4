import { computed } from 'vue'
import { useI18n } from 'vue-i18n'

/** Sort orders for the search in the markets. The search model contains the index of the chosen one. */
export function useModrinthSortOptions() {
  const { t } = useI18n()
  return computed(() => [
    { text: t('modrinth.sort.relevance'), icon: 'tarq:sortByAlpha', value: 'relevance' },
    { text: t('modrinth.sort.downloads'), icon: 'tarq:download', value: 'downloads' },
    { text: t('modrinth.sort.follows'), icon: 'tarq:star', value: 'popularity' },
    { text: t('modrinth.sort.updated'), icon: 'tarq:updated', value: 'updated' },
    { text: t('modrinth.sort.newest'), icon: 'tarq:created', value: 'created' },
  ])
}
