import { useI18n } from 'vue-i18n'

/**
 * Translates the names of a market's categories, as far as there are translations: markets add some now and then.
 * @param group the texts that are named by categories
 */
export function useCategoryTexts(group: string) {
  const { t, te } = useI18n()
  return (name: string) => {
    const key = `${group}.${name}`
    return te(key) || te(key, 'en') ? t(key) : name
  }
}
