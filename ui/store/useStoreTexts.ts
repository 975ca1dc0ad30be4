/*
 * Gathers the date format and category translations that store items need.
 */
import { useCurseforgeCategoryI18n } from '../market/useCurseforgeCategories.ts'
import { useModrinthCategoryI18n, useModrinthTags } from '../market/useModrinthTags.ts'
import { useDateString } from '../shell/util/dates.ts'
import type { StoreTexts } from './StoreItem.ts'

export function useStoreTexts(): StoreTexts {
  const { getDateString } = useDateString()
  const { categories } = useModrinthTags()
  const translateModrinth = useModrinthCategoryI18n()
  const translateCurseforge = useCurseforgeCategoryI18n()
  return {
    writeDate: (date) => getDateString(date, { dateStyle: 'medium' }),
    translateModrinth,
    translateCurseforge,
    // A getter, so that each access reads the current tags. A plain property would keep those from
    // setup, and computed lists would not follow later changes.
    get modrinthTags() {
      return categories.value
    },
  }
}
