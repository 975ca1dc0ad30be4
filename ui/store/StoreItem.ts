import type { MarketName } from '#shared/market/MarketType'
import type { CurseforgeMod } from '#shared/market/curseforge'
import type { FTBModpackManifest } from '#shared/market/ftb'
import type { ModrinthCategoryTag, ModrinthSearchHit } from '#shared/market/modrinth'
import { getCountText } from '../content/getCountText.ts'

export type StoreMarket = MarketName | 'ftb'

export interface StoreCategory {
  id: string
  text: string
  icon?: string
  iconHTML?: string
}

export interface StoreItem {
  id: string
  type: StoreMarket
  title: string
  icon: string
  description: string
  author: string
  /** Facts about the modpack, such as the number of downloads, with their icons. */
  labels: { icon: string; text: string }[]
  categories: StoreCategory[]
  /** URLs of the modpack's pictures, each in a small and a large size. */
  images: [preview: string, full: string][]
  gameVersion: string
  updatedAt: string | number
}

export interface StoreTexts {
  writeDate(date: string | number): string
  translateModrinth(category: string): string
  translateCurseforge(category: string): string
  modrinthTags: ModrinthCategoryTag[]
}

const createLabels = (downloads: number, created: string, updated: string, version: string) => [
  { icon: 'file_download', text: getCountText(downloads) },
  { icon: 'event', text: created },
  { icon: 'edit', text: updated },
  ...(version ? [{ icon: 'local_offer', text: version }] : []),
]

export function fromModrinth(hit: ModrinthSearchHit, { writeDate, translateModrinth, modrinthTags }: StoreTexts): StoreItem {
  const gameVersion = hit.versions.at(-1) ?? ''
  const icon = hit.icon_url ?? ''
  return {
    id: hit.project_id,
    type: 'modrinth',
    title: hit.title,
    icon,
    description: hit.description,
    author: hit.author,
    labels: createLabels(hit.downloads, writeDate(hit.date_created), writeDate(hit.date_modified), gameVersion),
    categories: hit.categories.map((id) => ({
      id,
      text: translateModrinth(id),
      iconHTML: modrinthTags.find((tag) => tag.name === id)?.icon,
    })),
    images: [...hit.gallery, ...(icon ? [icon] : [])].map((url) => [url, url]),
    gameVersion,
    updatedAt: hit.date_modified,
  }
}

export function fromCurseforge(mod: CurseforgeMod, { writeDate, translateCurseforge }: StoreTexts): StoreItem {
  const gameVersion = mod.latestFilesIndexes[0]?.gameVersion ?? ''
  const categories = new Map(mod.categories.map((category) => [category.id, category]))
  return {
    id: String(mod.id),
    type: 'curseforge',
    title: mod.name,
    icon: mod.logo?.thumbnailUrl ?? '',
    description: mod.summary,
    author: mod.authors[0]?.name ?? '',
    labels: createLabels(mod.downloadCount, writeDate(mod.dateCreated), writeDate(mod.dateModified), gameVersion),
    categories: [...categories.values()].map(({ id, name, iconUrl }) => ({ id: String(id), text: translateCurseforge(name), icon: iconUrl })),
    images: [...mod.screenshots, ...(mod.logo ? [mod.logo] : [])].map(({ thumbnailUrl, url }) => [thumbnailUrl, url]),
    gameVersion,
    updatedAt: mod.dateModified,
  }
}

export function fromFTB(pack: FTBModpackManifest, { writeDate }: StoreTexts): StoreItem {
  // FTB's dates are in seconds since 1970, those of the launcher in ms.
  const [created, updated] = [pack.released * 1000, pack.refreshed * 1000]
  return {
    id: String(pack.id),
    type: 'ftb',
    title: pack.name,
    icon: getFTBIcon(pack),
    description: pack.synopsis,
    author: pack.authors[0]?.name ?? '',
    labels: createLabels(pack.installs, writeDate(created), writeDate(updated), ''),
    categories: pack.tags.map(({ id, name }) => ({ id: String(id), text: name })),
    images: pack.art.map(({ url }) => [url, url]),
    gameVersion: '',
    updatedAt: updated,
  }
}

export const getFTBIcon = ({ art }: Pick<FTBModpackManifest, 'art'>) => art.find(({ type }) => type === 'square')?.url ?? ''

/** Takes items from all lists in turn, so that no market comes before the others. */
export function interleave<Item>(...lists: Item[][]): Item[] {
  const length = Math.max(0, ...lists.map((list) => list.length))
  return Array.from({ length }, (_, index) => lists.flatMap((list) => (index < list.length ? [list[index]!] : []))).flat()
}
