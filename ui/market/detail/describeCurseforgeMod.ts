/*
 * Converts a mod from CurseForge's API into the market-independent detail that the project panel
 * shows. The HTML description is left out of the result, as the caller fetches it separately and
 * adds it. Translation and date formatting are passed in, so the conversion itself needs no
 * component context.
 */
import { type CurseforgeMod, ModLoaderType, ModStatus } from '#shared/market/curseforge'
import type { ProjectDetail } from '../panel/ProjectDetail.ts'

type Translate = (key: string) => string

/**
 * Loaders without an entry here are left out of the project's list of loaders.
 */
const LOADER_NAMES: Partial<Record<ModLoaderType, string>> = {
  [ModLoaderType.Forge]: 'forge',
  [ModLoaderType.Fabric]: 'fabric',
  [ModLoaderType.Quilt]: 'quilt',
  [ModLoaderType.NeoForge]: 'neoforge',
}

export function describeCurseforgeMod(
  mod: CurseforgeMod,
  { t, translateCategory, write }: { t: Translate; translateCategory: Translate; write(date: string): string },
): Omit<ProjectDetail, 'htmlContent'> {
  const { links } = mod
  // Returns a list of one or no entry, so that spreading it below leaves out links the mod does
  // not have.
  const link = (icon: string, name: string, url?: string | null) => (url ? [{ icon, name, url }] : [])
  const date = (icon: string, name: string, value: string) => (value ? [{ icon, name, value: write(value) }] : [])
  // An index entry without a loader, or with one that has no name above, becomes an empty list,
  // which `flatMap` drops. Loaders repeat across the entries, so the result goes through a set
  // below: Forge, Forge, Fabric gives "forge", "fabric".
  const loaders = mod.latestFilesIndexes.flatMap(({ modLoader }) => (modLoader && LOADER_NAMES[modLoader]) || [])
  return {
    id: String(mod.id),
    icon: mod.logo?.url ?? '',
    title: mod.name,
    description: mod.summary,
    author: mod.authors.map(({ name }) => name).join(', '),
    url: links.websiteUrl ?? '',
    downloadCount: mod.downloadCount,
    follows: mod.thumbsUpCount ?? 0,
    modLoaders: [...new Set(loaders)],
    archived: mod.status === ModStatus.Inactive || mod.status === ModStatus.Abandoned,
    categories: mod.categories.map(({ id, name, iconUrl }) => ({ id: String(id), name: translateCategory(name), iconUrl })),
    externals: [
      ...link('pest_control', t('modrinth.issueUrl'), links.issuesUrl),
      ...link('web', t('modrinth.websiteUrl'), links.websiteUrl),
      ...link('code', t('modrinth.sourceUrl'), links.sourceUrl),
      ...link('public', t('modrinth.wikiUrl'), links.wikiUrl),
    ],
    info: [
      ...date('event_available', t('curseforge.createdDate'), mod.dateCreated),
      ...date('edit_calendar', t('curseforge.lastUpdate'), mod.dateModified),
      ...date('calendar_month', t('curseforge.releasedDate'), mod.dateReleased),
      { icon: 'link', name: 'Slug', value: mod.slug },
    ],
    galleries: mod.screenshots.map(({ title, description, thumbnailUrl, url }) => ({ title, description, url: thumbnailUrl, rawUrl: url })),
  }
}
