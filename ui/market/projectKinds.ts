import { CurseforgeClassId } from '#shared/market/curseforge'
import type { ModrinthProjectType } from '#shared/market/modrinth'

/** Kind of a project, by Modrinth's names. */
export type ProjectKind = ModrinthProjectType | 'world'

const CLASSES: Record<number, ProjectKind | undefined> = {
  [CurseforgeClassId.mod]: 'mod',
  [CurseforgeClassId.resourcePack]: 'resourcepack',
  [CurseforgeClassId.shaderPack]: 'shader',
  [CurseforgeClassId.world]: 'world',
  [CurseforgeClassId.modpack]: 'modpack',
}

/** Kind of a project by its class at CurseForge, which may be missing. Classes without a page count as data packs. */
export const getCurseforgeKind = (classId: number | undefined) => (classId ? (CLASSES[classId] ?? 'datapack') : undefined)

const PAGES: Partial<Record<ProjectKind, string>> = { mod: '/mods', resourcepack: '/resourcepacks', shader: '/shaderpacks', world: '/save' }

/** Path of the page with projects of a kind; empty when there is none. */
export const getPageOf = (kind: ProjectKind | undefined) => (kind && PAGES[kind]) ?? ''
