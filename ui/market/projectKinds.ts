import { CurseforgeClassId } from '#shared/market/curseforge'
import type { ModrinthProjectType } from '#shared/market/modrinth'

/** What a project is, by Modrinth's names. Each kind has a folder and a page of its own. */
export type ProjectKind = ModrinthProjectType | 'world'

const CLASSES: Record<number, ProjectKind | undefined> = {
  [CurseforgeClassId.mod]: 'mod',
  [CurseforgeClassId.resourcePack]: 'resourcepack',
  [CurseforgeClassId.shaderPack]: 'shader',
  [CurseforgeClassId.world]: 'world',
  [CurseforgeClassId.modpack]: 'modpack',
}

/** What an instance has no page for is data of the game. Old answers of CurseForge name no class. */
export const getCurseforgeKind = (classId: number | undefined) => (classId ? (CLASSES[classId] ?? 'datapack') : undefined)

const PAGES: Partial<Record<ProjectKind, string>> = { mod: '/mods', resourcepack: '/resourcepacks', shader: '/shaderpacks', world: '/save' }

/** Where players find projects of a kind; empty when no page has them. */
export const getPageOf = (kind: ProjectKind | undefined) => (kind && PAGES[kind]) ?? ''
