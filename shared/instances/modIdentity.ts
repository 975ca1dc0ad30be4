import type { InstanceFile } from './InstanceFile.ts'

/** What tells to which projects of the markets a file belongs. */
interface ProjectFile {
  modrinth?: { projectId: string }
  curseforge?: { projectId: number }
  downloads?: string[]
}

/** By what a mod or a pack is known, whatever its version. */
interface ModIdentity extends ProjectFile {
  /** Its path without the numbers of its version. */
  name: string
}

export function identifyMod({ path, curseforge, ...file }: InstanceFile): ModIdentity {
  const projectId = getModrinthProject(file)
  return { modrinth: projectId ? { projectId } : undefined, curseforge, name: path.replace(/[\d.]+/g, '') }
}

/** What no market tells apart counts by its name. */
export const isSameMod = (one: ModIdentity, other: ModIdentity): boolean => compareProjects(one, other) ?? one.name === other.name

/** Whether two files belong to the same project; without an answer where no market knows both. */
export function compareProjects(one: ProjectFile, other: ProjectFile): boolean | undefined {
  const ids = [getModrinthProject, getCurseforgeProject].map((find) => [find(one), find(other)]).filter((pair) => pair.every(Boolean))
  return ids.length > 0 ? ids.some(([id, otherId]) => id === otherId) : undefined
}

/** Modpacks only tell where a file is to be had, which names the project. */
const getModrinthProject = ({ modrinth, downloads = [] }: ProjectFile): string | undefined =>
  modrinth?.projectId ?? downloads.map((url) => MODRINTH_FILE.exec(url)?.[1]).find(Boolean)
const MODRINTH_FILE = /^https:\/\/cdn\.modrinth\.com\/data\/([^/]+)\/versions\//

const getCurseforgeProject = ({ curseforge }: ProjectFile) => curseforge?.projectId
