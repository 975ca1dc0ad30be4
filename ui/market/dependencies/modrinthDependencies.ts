import { toValue, type MaybeRefOrGetter } from 'vue'
import type { ModrinthProject, ModrinthVersion, ModrinthVersionDependency } from '#shared/market/modrinth'
import { type CachedFetch, type FetchCacheConfig, getCached } from '../../shell/cache/fetchCache.ts'
import { modrinthClient } from '../clients.ts'
import { useCachedModrinthProject, useModrinthProjectVersions } from '../projects.ts'

type Relation = ModrinthVersionDependency['dependency_type']

/** A project that a version on Modrinth has to do with. */
export interface ModrinthDependency {
  /** What it is to the version that all began with. */
  type: Relation
  /** What it is to the version that names it. */
  relativeType: Relation
  project: ModrinthProject
  /** What is there for the loaders and game versions of the version that names it, the newest first. */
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
 * @param visited the ids of the projects that are listed already
 */
export async function resolveModrinthDependencies(node: Node, visited: Set<string>, config: FetchCacheConfig): Promise<Node[]> {
  const { recommendedVersion: version, type, relativeType, project } = node
  if (relativeType === 'incompatible' || type === 'embedded' || visited.has(version.project_id)) return []
  visited.add(version.project_id)

  const resolve = async ({ project_id: id, version_id: versionId, dependency_type: relation }: ModrinthVersionDependency): Promise<Node[]> => {
    // A file that Modrinth does not offer.
    if (!id) return []
    const [dependency, versions] = await Promise.all([
      getCached(useCachedModrinthProject(id), config),
      getCached(useModrinthProjectVersions(id, undefined, version.loaders, version.game_versions), config),
    ])
    const recommendedVersion = versionId ? await findVersion(versions, versionId) : versions[0]
    const childType = relation === 'required' ? (type ?? relation) : relation
    if (!recommendedVersion) {
      if (childType !== 'required') return []
      throw new Error(`${version.name} needs ${dependency.title}, which has no version for ${version.loaders} and ${version.game_versions}.`)
    }
    const child: ModrinthDependency = {
      type: childType,
      relativeType: relation,
      project: dependency,
      versions,
      recommendedVersion,
      parent: project,
    }
    return resolveModrinthDependencies(child, visited, config)
  }
  const below = await Promise.all(version.dependencies.map(resolve))
  return [node, ...below.flat()]
}

/** Authors may name a version that was published for another version of the game. */
const findVersion = async (versions: ModrinthVersion[], id: string) =>
  versions.find((version) => version.id === id) ?? (await modrinthClient.getProjectVersion(id))

/** All that a version depends on. */
export const useModrinthVersionDependencies = (
  version: MaybeRefOrGetter<ModrinthVersion | undefined>,
  config: FetchCacheConfig,
): CachedFetch<ModrinthDependency[]> => ({
  key() {
    const { id, loaders, game_versions: gameVersions } = toValue(version) ?? {}
    return id && `/modrinth/version/${id}/dependencies?${loaders}&${gameVersions}`
  },
  async fetcher() {
    const [, ...dependencies] = await resolveModrinthDependencies({ recommendedVersion: toValue(version)! }, new Set(), config)
    return dependencies as ModrinthDependency[]
  },
})
