/*
 * Converts the markets' answers into the entries that lists show, with one converter for each
 * shape of answer. A project found by its translated name reuses the converters for full projects,
 * then lays the translated texts over their result.
 */
import type { CurseforgeMod } from '#shared/market/curseforge'
import type { ModrinthProject, ModrinthSearchHit } from '#shared/market/modrinth'
import type { ProjectMapping } from '#shared/services/ProjectMappingService'
import { createLocalEntry, type ProjectEntry } from '../../content/ProjectEntry.ts'

export const createModrinthEntry = (hit: ModrinthSearchHit): ProjectEntry<any> =>
  createLocalEntry({
    id: hit.project_id,
    icon: hit.icon_url ?? '',
    title: hit.title,
    author: hit.author,
    description: hit.description,
    downloadCount: hit.downloads,
    followerCount: hit.follows,
    modrinth: hit,
    modrinthProjectId: hit.project_id,
  })

/**
 * Unlike the entry of a search hit, this one gets no author.
 */
export const createModrinthProjectEntry = (project: ModrinthProject): ProjectEntry<any> =>
  createLocalEntry({
    id: project.id,
    icon: project.icon_url ?? '',
    title: project.title,
    description: project.description,
    downloadCount: project.downloads,
    followerCount: project.followers,
    modrinth: project,
    modrinthProjectId: project.id,
  })

/**
 * The id becomes a string while `curseforgeProjectId` stays a number, so mod 42 has '42' and 42.
 * Thumbs-up fill the place of followers.
 */
export const createCurseforgeEntry = (mod: CurseforgeMod): ProjectEntry<any> =>
  createLocalEntry({
    id: String(mod.id),
    icon: mod.logo?.url ?? '',
    title: mod.name,
    author: mod.authors[0]?.name ?? '',
    description: mod.summary,
    downloadCount: mod.downloadCount,
    followerCount: mod.thumbsUpCount ?? 0,
    curseforge: mod,
    curseforgeProjectId: mod.id,
  })

/** Entry of a project that was found by its translated name, with the markets' data about it. */
export function createNamedEntry({ name, description, modrinthId, curseforgeId }: ProjectMapping, project?: ModrinthProject, mod?: CurseforgeMod) {
  // Modrinth's data win if both markets know the project. If neither does, `known` is undefined
  // and spreading it adds nothing.
  const known = project ? createModrinthProjectEntry(project) : mod && createCurseforgeEntry(mod)
  // The id puts the name before the market's id, Modrinth's first: 'Foo' with CurseForge id 42
  // gives 'Foo42'. It therefore differs from the plain id in `known`, which it replaces.
  return createLocalEntry<any>({
    ...known,
    id: name + (modrinthId || curseforgeId),
    title: name || known?.title || '',
    localizedTitle: name,
    description,
    localizedDescription: description,
    author: mod?.authors[0]?.name ?? '',
    curseforge: mod,
    curseforgeProjectId: mod?.id,
  })
}
