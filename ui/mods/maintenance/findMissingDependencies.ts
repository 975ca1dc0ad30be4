import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { RuntimeVersions } from '#shared/instances/Instance'
import { FileRelationType } from '#shared/market/curseforge'
import { getCurseforgeInstanceFile, getModrinthInstanceFile, getModrinthPrimaryFile } from '#shared/market/marketFiles'
import type { ModrinthVersion } from '#shared/market/modrinth'
import { curseforgeClient, modrinthClient } from '../../market/clients.ts'
import { getModFit } from '../../market/GameFit.ts'
import { useCurseforgeProjectFiles, useModrinthProjectVersions } from '../../market/projects.ts'
import { getCached, type FetchCacheConfig } from '../../shell/cache/fetchCache.ts'
import type { ModFile } from '../ModFile.ts'

/** A file that the instance lacks, and the mod that needs it. */
export interface MissingDependency {
  file: InstanceFile
  requiredBy?: ModFile
}

interface Options {
  hasCurseforge: boolean
  cache: FetchCacheConfig
}

/** Finds what the mods need and nobody has installed. A market that does not answer is passed over. */
export async function findMissingDependencies(mods: ModFile[], runtime: RuntimeVersions, { hasCurseforge, cache }: Options): Promise<MissingDependency[]> {
  const found = await settleAll([findOnModrinth(mods, runtime, cache), ...(hasCurseforge ? [findOnCurseforge(mods, runtime, cache)] : [])])
  // Both markets may have the same file.
  return [...new Map(found.toReversed().map((missing) => [missing.file.path, missing])).values()].reverse()
}

async function settleAll<Item>(searches: Promise<Item[]>[]): Promise<Item[]> {
  const answers = await Promise.allSettled(searches)
  for (const answer of answers) if (answer.status === 'rejected') console.warn('A search for dependencies failed.', answer.reason)
  return answers.flatMap((answer) => (answer.status === 'fulfilled' ? answer.value : []))
}

async function findOnModrinth(mods: ModFile[], runtime: RuntimeVersions, cache: FetchCacheConfig): Promise<MissingDependency[]> {
  const byProject = new Map(mods.filter(({ modrinth }) => modrinth).map((mod) => [mod.modrinth!.projectId, mod]))
  if (!byProject.size) {
    console.log('Skip modrinth dependencies check due to no modrinth mods')
    return []
  }
  const installed = await modrinthClient.getProjectVersionsByHash([...byProject.values()].map(({ hash }) => hash), 'sha1')
  /** For each missing project the mod that needs it, and the version that it asks for, if any. */
  const wanted = new Map<string, { requiredBy?: ModFile; versionId?: string }>()
  for (const { project_id: requiring, dependencies } of Object.values(installed)) {
    for (const { dependency_type: type, project_id: id, version_id: versionId } of dependencies) {
      if (type !== 'required' || !id || byProject.has(id)) continue
      wanted.set(id, { requiredBy: byProject.get(requiring), versionId: versionId ?? wanted.get(id)?.versionId })
    }
  }

  const describe = (version: ModrinthVersion | undefined): MissingDependency[] => {
    const file = version && getModrinthPrimaryFile(version)
    return file ? [{ file: getModrinthInstanceFile(version, file, 'mods'), requiredBy: wanted.get(version.project_id)?.requiredBy }] : []
  }
  const versionIds = [...wanted.values()].flatMap(({ versionId }) => versionId ?? [])
  const named = versionIds.length ? await modrinthClient.getProjectVersionsById(versionIds) : []
  const left = [...wanted.keys()].filter((id) => !named.some((version) => version.project_id === id))
  const newest = await settleAll(
    left.map(async (id) => {
      const [version] = await getCached(useModrinthProjectVersions(id, getModFit(runtime)), cache)
      return describe(version)
    }),
  )
  return [...named.flatMap(describe), ...newest]
}

async function findOnCurseforge(mods: ModFile[], runtime: RuntimeVersions, cache: FetchCacheConfig): Promise<MissingDependency[]> {
  const byProject = new Map(mods.filter(({ curseforge }) => curseforge).map((mod) => [mod.curseforge!.projectId, mod]))
  // The others were looked up on Modrinth.
  const fileIds = [...byProject.values()].filter(({ modrinth }) => !modrinth).map(({ curseforge }) => curseforge!.fileId)
  if (!fileIds.length) {
    console.log('Skip curseforge dependencies check due to no curseforge mods')
    return []
  }
  const requiredBy = new Map<number, ModFile | undefined>()
  for (const { modId, dependencies } of await curseforgeClient.getFiles(fileIds)) {
    for (const { modId: id, relationType } of dependencies) {
      if (relationType === FileRelationType.RequiredDependency && !byProject.has(id)) requiredBy.set(id, byProject.get(modId))
    }
  }
  return settleAll(
    [...requiredBy].map(async ([modId, mod]) => {
      const files = await getCached(useCurseforgeProjectFiles(modId, getModFit(runtime)), cache)
      return files.slice(0, 1).map((file) => ({ file: getCurseforgeInstanceFile(file, 'mods'), requiredBy: mod }))
    }),
  )
}
