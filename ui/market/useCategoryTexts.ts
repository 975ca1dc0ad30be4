import { useI18n } from 'vue-i18n'

/**
 * Returns a function that translates the names of a market's categories. New ones may lack a translation and keep their names.
 * @param group key of the group of texts
 */
export function useCategoryTexts(group: string) {
  const { t, te } = useI18n()
  return (name: string) => {
    const key = `${group}.${name}`
    return te(key) || te(key, 'en') ? t(key) : name
  }
}
