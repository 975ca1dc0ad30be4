import type { InjectionKey, Ref } from 'vue'
import { useI18n } from 'vue-i18n'
import { useCachedFetch } from '../shell/cache/fetchCache.ts'
import { curseforgeClient } from './clients.ts'

export type CurseforgeCategories = ReturnType<typeof useCurseforgeCategories>
export const kCurseforgeCategories: InjectionKey<CurseforgeCategories> = Symbol('CurseforgeCategories')

/** @param hasCurseforge whether CurseForge can be asked; without its key there are no categories, and no error */
export function useCurseforgeCategories(hasCurseforge: Ref<boolean>) {
  const { data, isValidating, error, mutate } = useCachedFetch({
    key: () => (hasCurseforge.value ? '/curseforge/categories' : undefined),
    fetcher: (signal) => curseforgeClient.getCategories(signal),
  })
  return { categories: data, refreshing: isValidating, refresh: () => mutate(), error }
}

/** Translates the names of categories, as far as there are translations. */
export function useCurseforgeCategoryI18n() {
  const { t, te } = useI18n()
  return (name: string) => {
    const key = `curseforgeCategory.${name}`
    return te(key) || te(key, 'en') ? t(key) : name
  }
}
