import { toValue, type MaybeRefOrGetter } from 'vue'
import { type CurseforgeFile, type CurseforgeMod, FileRelationType, ModLoaderType } from '#shared/market/curseforge'
import { type CachedFetch, type FetchCacheConfig, getCached } from '../../shell/cache/fetchCache.ts'
import { getCurseforgeFileLoaderTypes } from '../loaders.ts'
import { useCurseforgeProject, useCurseforgeProjectFiles } from '../projects.ts'

/** A project that a file of CurseForge has to do with. */
export interface CurseforgeDependency {
  /** What it is to the file that all began with. */
  type: FileRelationType
  /** What it is to the file that names it. */
  relativeType: FileRelationType
  project: CurseforgeMod
  /** What is there for the game version and the loader, the newest first. */
  files: CurseforgeFile[]
  /** The one to install. */
  file: CurseforgeFile
  /** The project that needs it, unless that is the one that all began with. */
  parent?: CurseforgeMod
}

type Node = CurseforgeDependency | ({ file: CurseforgeFile } & Partial<Record<Exclude<keyof CurseforgeDependency, 'file'>, undefined>>)

/** These bring nothing to install, nor does anything below them. */
const LEFT_OUT = [FileRelationType.EmbeddedLibrary, FileRelationType.Include, FileRelationType.Incompatible]

/**
 * The node and all that it depends on, each project once, whatever needs it before it.
 * What cannot be found is left out with all below it.
 * @param visited the ids of the projects that are listed already
 */
export async function resolveCurseforgeDependencies(
  node: Node,
  loaderType: ModLoaderType,
  gameVersion: string,
  visited: Set<number>,
  config: FetchCacheConfig,
): Promise<Node[]> {
  const { file, relativeType, project } = node
  if ((relativeType && LEFT_OUT.includes(relativeType)) || visited.has(file.modId)) return []
  visited.add(file.modId)
  const suitable = getCurseforgeFileLoaderTypes(file).has(loaderType) ? loaderType : ModLoaderType.Any

  const resolve = async ({ modId, relationType }: CurseforgeFile['dependencies'][number]): Promise<Node[]> => {
    const [dependency, { data: files }] = await Promise.all([
      getCached(useCurseforgeProject(modId), config),
      getCached(useCurseforgeProjectFiles(modId, gameVersion, suitable), config),
    ])
    if (!files[0]) return []
    const child: CurseforgeDependency = {
      type: relationType === FileRelationType.RequiredDependency ? (relativeType ?? relationType) : relationType,
      relativeType: relationType,
      project: dependency,
      files,
      file: files[0],
      parent: project,
    }
    return resolveCurseforgeDependencies(child, loaderType, gameVersion, visited, config)
  }
  const below = await Promise.all(file.dependencies.map((entry) => resolve(entry).catch(() => [])))
  return [node, ...below.flat()]
}

/** All that a file depends on. */
export const useCurseforgeFileDependencies = (
  file: MaybeRefOrGetter<CurseforgeFile | undefined>,
  gameVersion: MaybeRefOrGetter<string>,
  loaderType: MaybeRefOrGetter<ModLoaderType>,
  config: FetchCacheConfig,
): CachedFetch<CurseforgeDependency[]> => ({
  key() {
    const id = toValue(file)?.id
    return id ? `/curseforge/file/${id}/dependencies?gameVersion=${toValue(gameVersion)}&modLoaderType=${toValue(loaderType)}` : undefined
  },
  async fetcher() {
    const [, ...dependencies] = await resolveCurseforgeDependencies(
      { file: toValue(file)! },
      toValue(loaderType),
      toValue(gameVersion),
      new Set(),
      config,
    )
    return dependencies as CurseforgeDependency[]
  },
})
