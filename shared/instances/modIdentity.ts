/** What tells to which projects of the markets a file belongs. */
interface ProjectFile {
  modrinth?: { projectId: string }
  curseforge?: { projectId: number }
  downloads?: string[]
}

/** The ids of the projects that a file belongs to, one for each market that has it. */
export const getProjects = (file: ProjectFile): string[] => [getModrinthProject, getCurseforgeProject].flatMap((find) => find(file) ?? []).map(String)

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
