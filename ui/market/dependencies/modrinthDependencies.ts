import { toValue, type MaybeRefOrGetter } from 'vue'
import type { ModrinthProject, ModrinthVersion, ModrinthVersionDependency } from '#shared/market/modrinth'
import { type CachedFetch, type FetchCacheConfig, getCached, getQueryKey } from '../../shell/cache/fetchCache.ts'
import { modrinthClient } from '../clients.ts'
import { type GameFit, getStandIns, narrowFit } from '../GameFit.ts'
import { useCachedModrinthProject, useModrinthProjectVersions } from '../projects.ts'

type Relation = ModrinthVersionDependency['dependency_type']

/** A project that a version on Modrinth has to do with. */
export interface ModrinthDependency {
  /** What it is to the version that all began with. */
  type: Relation
  /** What it is to the version that names it. */
  relativeType: Relation
  project: ModrinthProject
  /** What suits the game, the newest first. */
  versions: ModrinthVersion[]
  /** The one to install. */
  recommendedVersion: ModrinthVersion
  /** The project that needs it, unless that is the one that all began with. */
  parent?: ModrinthProject
}

type Node =
  | ModrinthDependency
  | ({ recommendedVersion: ModrinthVersion } & Partial<Record<Exclude<keyof ModrinthDependency, 'recommendedVersion'>, undefined>>)

/**
 * The node and all that it depends on, each project once, whatever needs it before it.
 * What need not be there is left out with all below it when it cannot be found.
 * @param visited the ids of the projects that are listed already
 */
async function resolveModrinthDependencies(node: Node, fit: GameFit, visited: Set<string>, config: FetchCacheConfig): Promise<Node[]> {
  const { recommendedVersion: version, type, relativeType, project } = node
  if (relativeType === 'incompatible' || type === 'embedded' || visited.has(version.project_id)) return []
  visited.add(version.project_id)

  const resolve = async ({ project_id: id, version_id: versionId, dependency_type: relation }: ModrinthVersionDependency): Promise<Node[]> => {
    // A file that Modrinth does not offer.
    if (!id) return []
    const childType = relation === 'required' ? (type ?? relation) : relation
    try {
      const [dependency, versions] = await Promise.all([
        getCached(useCachedModrinthProject(id), config),
        getCached(useModrinthProjectVersions(id, fit), config),
      ])
      const recommendedVersion = versionId ? await findVersion(versions, versionId, fit) : versions[0]
      if (!recommendedVersion) {
        throw new Error(`${version.name} needs ${dependency.title}, which has no version for Minecraft ${fit.minecraft} and ${fit.loaders.join()}.`)
      }
      const child: ModrinthDependency = {
        type: childType,
        relativeType: relation,
        project: dependency,
        versions,
        recommendedVersion,
        parent: project,
      }
      return await resolveModrinthDependencies(child, fit, visited, config)
    } catch (error) {
      if (childType === 'required') throw error
      return []
    }
  }
  const below = await Promise.all(version.dependencies.map(resolve))
  return [node, ...below.flat()]
}

/** Authors may name a version that was published for another game, since theirs runs in several. */
async function findVersion(versions: ModrinthVersion[], id: string, fit: GameFit) {
  const listed = versions.find((version) => version.id === id)
  if (listed) return listed
  const named = await modrinthClient.getProjectVersion(id)
  const loaders = [...fit.loaders, ...getStandIns(fit)]
  const suits = named.game_versions.includes(fit.minecraft) && named.loaders.some((name) => loaders.includes(name))
  return suits ? named : (versions[0] ?? named)
}

/** All that a version depends on, in versions that suit the game. */
export const useModrinthVersionDependencies = (
  version: MaybeRefOrGetter<ModrinthVersion | undefined>,
  fit: MaybeRefOrGetter<GameFit>,
  config: FetchCacheConfig,
): CachedFetch<ModrinthDependency[]> => ({
  key() {
    const id = toValue(version)?.id
    return id && getQueryKey(`/modrinth/version/${id}/dependencies`, { ...toValue(fit) })
  },
  async fetcher() {
    const root = toValue(version)!
    const needed = narrowFit(toValue(fit), { gameVersions: root.game_versions, loaders: root.loaders })
    const [, ...dependencies] = await resolveModrinthDependencies({ recommendedVersion: root }, needed, new Set(), config)
    return dependencies as ModrinthDependency[]
  },
})
