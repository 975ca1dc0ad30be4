import type { StoreCategory } from '../StoreItem.ts'

export interface ExploreCategoryGroup {
  id: 'sortBy' | 'gameVersions' | 'modloaders' | 'modrinthCategories' | 'curseforgeCategories'
  text: string
  type: 'buttons' | 'menu' | 'checkbox'
  categories: StoreCategory[]
}
