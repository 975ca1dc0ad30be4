/*
 * Describes CurseForge's files and mods in the common terms of `NeedsMarket`, and requests both
 * through the fetch cache with the given config. Ids are numbers at CurseForge but strings in the
 * interface, so they are converted in both directions. Needs carry no version id here, so
 * `getVersion` is left out.
 */
import { type CurseforgeFile, type CurseforgeMod, FileRelationType } from '#shared/market/curseforge'
import { type FetchCacheConfig, getCached } from '../../shell/cache/fetchCache.ts'
import { getCurseforgeFileGameVersions, getCurseforgeFileModLoaders } from '../loaders.ts'
import { getCurseforgeKind } from '../projectKinds.ts'
import { useCurseforgeProject, useCurseforgeProjectFiles } from '../projects.ts'
import { getCachedVersions } from './getCachedVersions.ts'
import type { NeedsMarket } from './NeedsMarket.ts'

/** Types of relations between projects that need no further file. */
const LEFT_OUT = [FileRelationType.EmbeddedLibrary, FileRelationType.Include, FileRelationType.Incompatible]

export const createCurseforgeNeeds = (config: FetchCacheConfig): NeedsMarket<CurseforgeMod, CurseforgeFile> => ({
  name: 'curseforge',
  // A relation of any type not left out above becomes a need, but only `RequiredDependency` makes
  // it required: an optional relation to mod 7 gives projectId "7" with isRequired false.
  describeVersion: (file) => ({
    id: `${file.id}`,
    projectId: `${file.modId}`,
    title: file.displayName,
    gameVersions: getCurseforgeFileGameVersions(file),
    loaders: getCurseforgeFileModLoaders(file),
    needs: file.dependencies
      .filter(({ relationType }) => !LEFT_OUT.includes(relationType))
      .map(({ modId, relationType }) => ({ projectId: `${modId}`, isRequired: relationType === FileRelationType.RequiredDependency })),
  }),
  describeProject: ({ name, slug, classId }) => ({ title: name, slug, kind: getCurseforgeKind(classId) }),
  // The id has to be a numeric string, such as `describeVersion` gives; other text would turn into
  // NaN.
  getProject: (id) => getCached(useCurseforgeProject(Number(id)), config),
  getVersions: (id, fit) => getCachedVersions(useCurseforgeProjectFiles(Number(id), fit), config),
})
