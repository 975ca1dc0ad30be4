/*
 * Describes Modrinth's versions and projects in the common terms of `NeedsMarket`. Projects and
 * lists of versions are requested through the fetch cache with the given config, while a single
 * version is requested directly from the client. Unlike at CurseForge, a dependency may name an
 * exact version, so `getVersion` is present.
 */
import { isMarketApiError } from '#shared/market/MarketClient'
import type { ModrinthProject, ModrinthVersion } from '#shared/market/modrinth'
import { type FetchCacheConfig, getCached } from '../../shell/cache/fetchCache.ts'
import { modrinthClient } from '../clients.ts'
import { useCachedModrinthProject, useModrinthProjectVersions } from '../projects.ts'
import { getCachedVersions } from './getCachedVersions.ts'
import type { NeedsMarket } from './NeedsMarket.ts'

export const createModrinthNeeds = (config: FetchCacheConfig): NeedsMarket<ModrinthProject, ModrinthVersion> => ({
  name: 'modrinth',
  // Dependency types other than required and optional yield no need. A `version_id` of null
  // becomes undefined, which leaves the version open.
  describeVersion: (version) => ({
    id: version.id,
    projectId: version.project_id,
    title: version.name,
    gameVersions: version.game_versions,
    loaders: version.loaders,
    needs: version.dependencies.flatMap(({ project_id: projectId, version_id: versionId, dependency_type: type }) =>
      // Dependencies without a project are files that Modrinth does not offer.
      projectId && (type === 'required' || type === 'optional') ? { projectId, versionId: versionId ?? undefined, isRequired: type === 'required' } : [],
    ),
  }),
  // Modrinth's project type serves as the kind unchanged.
  describeProject: ({ title, slug, project_type: kind }) => ({ title, slug, kind }),
  getProject: (id) => getCached(useCachedModrinthProject(id), config),
  getVersions: (id, fit) => getCachedVersions(useModrinthProjectVersions(id, fit), config),
  getVersion: (id) =>
    modrinthClient.getProjectVersion(id).catch((error) => {
      // Only a 404 means that the version is gone. Other errors are passed on, so that an outage
      // is not taken for a withdrawn version.
      if (isMarketApiError(error) && error.status === 404) return undefined
      throw error
    }),
})
