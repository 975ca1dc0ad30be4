import type { ProjectFile } from '../../instance/content/ProjectFile.ts'
import type { ModFile } from '../../instance/mods/ModFile.ts'
import type { ProjectNames } from './NeedsMarket.ts'

/** Markets and mods write the same name in different ways, such as "cloth-config" and "Cloth Config". */
export const toPlainName = (name = '') => name.toLowerCase().replace(/[\s_-]/g, '')

type InstalledFile = ProjectFile & Partial<Pick<ModFile, 'modId' | 'name' | 'provideRuntime' | 'fabric' | 'forge' | 'neoforge'>>
type WantedProject = { id: string } & Partial<ProjectNames>

/**
 * The files that a game has of a project. Authors may give each market a build of its own, and two copies of a mod keep the
 * game from starting: so a mod that this market does not know counts by its name.
 */
export function findInstalled<File extends InstalledFile>(files: File[], market: 'modrinth' | 'curseforge', project: WantedProject): File[] {
  const isNamed = createNameTest(project)
  return files.filter(({ modId, name, [market]: identity }) => (identity ? `${identity.projectId}` === project.id : modId && [modId, name].some(isNamed)))
}

/** The files that do for a game what a project would do: its own, and those of others that stand in for it. */
export function findServing<File extends InstalledFile>(files: File[], market: 'modrinth' | 'curseforge', project: WantedProject): File[] {
  const isNamed = createNameTest(project)
  const own = findInstalled(files, market, project)
  return files.filter((file) => own.includes(file) || listOfferedIds(file).some(isNamed))
}

function createNameTest({ slug, title }: WantedProject) {
  const names = [slug, title].map(toPlainName).filter(Boolean)
  return (name?: string) => names.includes(toPlainName(name))
}

/** The libraries that a mod carries along are not offered: they may be too old for others. */
function listOfferedIds({ provideRuntime = {}, fabric = [], forge, neoforge }: InstalledFile): string[] {
  const [, ...carriedByFabric] = [fabric].flat()
  const carried = [
    ...carriedByFabric.flatMap(({ id, provides = [] }) => [id, ...provides]),
    ...[forge, neoforge].flatMap((mod) => mod?.carriedMods ?? []).map(({ modid }) => modid),
  ]
  return Object.keys(provideRuntime).filter((id) => !carried.includes(id))
}
