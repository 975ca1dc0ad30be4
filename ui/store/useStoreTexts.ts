import { useI18n } from 'vue-i18n'
import { useCurseforgeCategoryI18n } from '../market/useCurseforgeCategories.ts'
import { useModrinthTags } from '../market/useModrinthTags.ts'
import { useDateString } from '../shell/dates.ts'
import type { StoreTexts } from './StoreItem.ts'

/** What the lists of the store need to write their cards. */
export function useStoreTexts(): StoreTexts {
  const { t, te } = useI18n()
  const { getDateString } = useDateString()
  const { categories } = useModrinthTags()
  const translateCurseforge = useCurseforgeCategoryI18n()
  return {
    writeDate: (date) => getDateString(date, { dateStyle: 'medium' }),
    translateModrinth(name) {
      const key = `modrinth.categories.${name}`
      return te(key) || te(key, 'en') ? t(key) : name
    },
    translateCurseforge,
    get modrinthTags() {
      return categories.value
    },
  }
}
