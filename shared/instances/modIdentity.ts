/** The data of a file that tells to which projects on Modrinth and CurseForge it belongs. */
interface ProjectFile {
  modrinth?: { projectId: string }
  curseforge?: { projectId: number }
  downloads?: string[]
}

/** Ids of the market projects to which a file belongs: one for each market that has the file. */
export const getProjects = (file: ProjectFile): string[] => [getModrinthProject, getCurseforgeProject].flatMap((find) => find(file) ?? []).map(String)

/** Whether two files belong to the same project. Undefined if no market knows both files. */
export function compareProjects(one: ProjectFile, other: ProjectFile): boolean | undefined {
  const ids = [getModrinthProject, getCurseforgeProject].map((find) => [find(one), find(other)]).filter((pair) => pair.every(Boolean))
  return ids.length > 0 ? ids.some(([id, otherId]) => id === otherId) : undefined
}

/** Id of the file's project on Modrinth. Modrinth's modpacks list only download URLs, which contain that id. */
const getModrinthProject = ({ modrinth, downloads = [] }: ProjectFile): string | undefined =>
  modrinth?.projectId ?? downloads.map((url) => MODRINTH_FILE.exec(url)?.[1]).find(Boolean)
const MODRINTH_FILE = /^https:\/\/cdn\.modrinth\.com\/data\/([^/]+)\/versions\//

const getCurseforgeProject = ({ curseforge }: ProjectFile) => curseforge?.projectId
