/*
 * Turns market data into the store's own view types, renaming fields where the two differ.
 */
import type { CurseforgeMod } from '#shared/market/curseforge'
import type { ProjectDetail } from '../../market/panel/ProjectDetail.ts'
import type { StoreDependency, StoreProjectView } from './StoreProjectView.ts'

export function createProjectView(
  { icon, categories, downloadCount, externals, galleries, ...detail }: Omit<ProjectDetail, 'htmlContent'>,
  more: Pick<StoreProjectView, 'createDate' | 'updateDate' | 'htmlDescription'>,
): StoreProjectView {
  // Fields left in `detail` already have the right names. `more` is spread after them, so its
  // values win over any of the same name.
  return {
    ...detail,
    ...more,
    iconUrl: icon,
    categories: categories.map(({ id, name, iconUrl, iconHTML }) => ({ id, text: name, icon: iconUrl, iconHTML })),
    downloads: downloadCount,
    links: externals,
    gallery: galleries,
  }
}

/**
 * The thumbnail comes before the full logo, and a mod with neither gets an empty string, as `icon`
 * is required.
 */
export const describeDependency = ({ name, summary, logo, links }: CurseforgeMod): StoreDependency => ({
  title: name,
  description: summary,
  icon: logo?.thumbnailUrl || logo?.url || '',
  href: links.websiteUrl ?? '',
})
