import { toValue, type MaybeRefOrGetter } from 'vue'
import { type CurseforgeFile, type CurseforgeMod, FileRelationType } from '#shared/market/curseforge'
import { type CachedFetch, type FetchCacheConfig, getCached, getQueryKey } from '../../shell/cache/fetchCache.ts'
import { type GameFit, narrowFit } from '../GameFit.ts'
import { getCurseforgeFileGameVersions, getCurseforgeFileModLoaders } from '../loaders.ts'
import { useCurseforgeProject, useCurseforgeProjectFiles } from '../projects.ts'

/** A project that a file of CurseForge has to do with. */
export interface CurseforgeDependency {
  /** What it is to the file that all began with. */
  type: FileRelationType
  /** What it is to the file that names it. */
  relativeType: FileRelationType
  project: CurseforgeMod
  /** What suits the game, the newest first. */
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
async function resolveCurseforgeDependencies(
  node: Node,
  fit: GameFit,
  visited: Set<number>,
  config: FetchCacheConfig,
): Promise<Node[]> {
  const { file, relativeType, project } = node
  if ((relativeType && LEFT_OUT.includes(relativeType)) || visited.has(file.modId)) return []
  visited.add(file.modId)

  const resolve = async ({ modId, relationType }: CurseforgeFile['dependencies'][number]): Promise<Node[]> => {
    const [dependency, files] = await Promise.all([
      getCached(useCurseforgeProject(modId), config),
      getCached(useCurseforgeProjectFiles(modId, fit), config),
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
    return resolveCurseforgeDependencies(child, fit, visited, config)
  }
  const below = await Promise.all(file.dependencies.map((entry) => resolve(entry).catch(() => [])))
  return [node, ...below.flat()]
}

/** All that a file depends on, in files that suit the game. */
export const useCurseforgeFileDependencies = (
  file: MaybeRefOrGetter<CurseforgeFile | undefined>,
  fit: MaybeRefOrGetter<GameFit>,
  config: FetchCacheConfig,
): CachedFetch<CurseforgeDependency[]> => ({
  key() {
    const id = toValue(file)?.id
    return id ? getQueryKey(`/curseforge/file/${id}/dependencies`, { ...toValue(fit) }) : undefined
  },
  async fetcher() {
    const root = toValue(file)!
    const needed = narrowFit(toValue(fit), { gameVersions: getCurseforgeFileGameVersions(root), loaders: getCurseforgeFileModLoaders(root) })
    const [, ...dependencies] = await resolveCurseforgeDependencies({ file: root }, needed, new Set(), config)
    return dependencies as CurseforgeDependency[]
  },
})
