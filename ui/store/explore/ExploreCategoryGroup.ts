import type { StoreCategory } from '../StoreItem.ts'

/** Filters or sort orders of the search in the store. */
export interface ExploreCategoryGroup {
  id: 'sortBy' | 'gameVersions' | 'modloaders' | 'modrinthCategories' | 'curseforgeCategories'
  text: string
  type: 'buttons' | 'menu' | 'checkbox'
  categories: StoreCategory[]
}
