import type { StoreCategory } from '../StoreItem.ts'

/** A way to narrow or sort what the store shows. */
export interface ExploreCategoryGroup {
  id: 'sortBy' | 'gameVersions' | 'modloaders' | 'modrinthCategories' | 'curseforgeCategories'
  text: string
  type: 'buttons' | 'menu' | 'checkbox'
  categories: StoreCategory[]
}
