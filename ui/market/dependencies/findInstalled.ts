import type { MarketName } from '#shared/market/MarketType'
import type { ProjectFile } from '../../instance/content/ProjectFile.ts'
import type { ModFile } from '../../instance/mods/ModFile.ts'
import type { ProjectNames } from './NeedsMarket.ts'

/** Makes names comparable: markets and mods write them differently, such as "cloth-config" and "Cloth Config". */
export const toPlainName = (name = '') => name.toLowerCase().replace(/[\s_-]/g, '')

type InstalledFile = ProjectFile & Partial<Pick<ModFile, 'modId' | 'name' | 'provideRuntime' | 'fabric' | 'forge' | 'neoforge' | 'quilt'>>
type WantedProject = { id: string } & Partial<ProjectNames>

/**
 * Finds a project among the files of an instance. Authors may give each market a build of its own, and two copies of a mod keep
 * the game from starting. So a mod that this market does not know is compared by its name.
 */
export function findInstalled<File extends InstalledFile>(files: File[], market: MarketName, project: WantedProject): File[] {
  const isNamed = createNameTest(project)
  return files.filter(({ modId, name, [market]: identity }) => (identity ? `${identity.projectId}` === project.id : modId && [modId, name].some(isNamed)))
}

/** Finds a project among the files of an instance, and mods that provide the same id in its place. */
export function findProviders<File extends InstalledFile>(files: File[], market: MarketName, project: WantedProject): File[] {
  const isNamed = createNameTest(project)
  const own = findInstalled(files, market, project)
  return files.filter((file) => own.includes(file) || listOfferedIds(file).some(isNamed))
}

function createNameTest({ slug, title }: WantedProject) {
  const names = [slug, title].map(toPlainName).filter(Boolean)
  return (name?: string) => names.includes(toPlainName(name))
}

/** Ids that a mod provides, without those of its embedded libraries: these may be too old for other mods. */
function listOfferedIds({ provideRuntime = {}, fabric = [], forge, neoforge, quilt }: InstalledFile): string[] {
  const [, ...carriedByFabric] = [fabric].flat()
  const carried = [
    ...carriedByFabric.flatMap(({ id, provides = [] }) => [id, ...provides]),
    ...[forge, neoforge, quilt].flatMap((mod) => mod?.carriedMods ?? []).map(({ modid }) => modid),
  ]
  return Object.keys(provideRuntime).filter((id) => !carried.includes(id) && !carried.includes(id.replaceAll('-', '_')))
}
