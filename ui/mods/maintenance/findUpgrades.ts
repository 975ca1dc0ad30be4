import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { RuntimeVersions } from '#shared/instances/Instance'
import { getCurseforgeInstanceFile, getModrinthInstanceFile, getModrinthPrimaryFile } from '#shared/market/marketFiles'
import { curseforgeClient, modrinthClient } from '../../market/clients.ts'
import { getCurseforgeLoaderType, getModrinthLoaders } from '../../market/loaders.ts'
import { useCurseforgeProjectFiles } from '../../market/projects.ts'
import { getCached, type FetchCacheConfig } from '../../shell/cache/fetchCache.ts'
import { describeMod } from '../describeMod.ts'
import type { ModFile } from '../ModFile.ts'

/** Which market is asked for newer files, and which one for the mods that the first does not have. */
export const UPGRADE_POLICIES = {
  modrinth: ['modrinth', 'curseforge'],
  curseforge: ['curseforge', 'modrinth'],
  modrinthOnly: ['modrinth'],
  curseforgeOnly: ['curseforge'],
} as const
export type UpgradePolicy = keyof typeof UPGRADE_POLICIES

/** A newer file of a mod. */
export interface UpgradePlan {
  mod: ModFile
  file: InstanceFile
  /** Whether it is being installed. */
  updating: boolean
  /** The name of the installed file. */
  filePath: string
}

interface Options {
  policy: UpgradePolicy
  /** Leaves alone what was made for another version of the game: the user wanted it so. */
  skipVersion: boolean
  hasCurseforge: boolean
  cache: FetchCacheConfig
}

type Newer = [mod: ModFile, file: InstanceFile]

/** Looks for newer files that run in the instance. Gives them by the ids of the mods in the list. */
export async function findUpgrades(mods: ModFile[], runtime: RuntimeVersions, options: Options): Promise<Map<string, UpgradePlan>> {
  const plans = new Map<string, UpgradePlan>()
  let pending = mods
  for (const market of UPGRADE_POLICIES[options.policy]) {
    if (market === 'curseforge' && !options.hasCurseforge) continue
    const candidates = pending.filter((mod) => mod[market])
    pending = pending.filter((mod) => !mod[market])
    if (!candidates.length) continue
    const find = market === 'modrinth' ? findOnModrinth : findOnCurseforge
    for (const [mod, file] of await find(candidates, runtime, options)) {
      // Who has switched a mod off wants the new one to stay so.
      const path = mod.enabled ? file.path : `${file.path}.disabled`
      plans.set(describeMod(mod).id, { mod, file: { ...file, path }, updating: false, filePath: mod.fileName })
    }
  }
  return plans
}

async function findOnModrinth(mods: ModFile[], runtime: RuntimeVersions, { skipVersion }: Options): Promise<Newer[]> {
  const hashes = mods.map(({ hash }) => hash)
  const installed = skipVersion ? await modrinthClient.getProjectVersionsByHash(hashes, 'sha1') : {}
  const isLeftAlone = ({ hash }: ModFile) => installed[hash] && !installed[hash].game_versions.includes(runtime.minecraft)
  const byProject = new Map(mods.filter((mod) => !isLeftAlone(mod)).map((mod) => [mod.modrinth!.projectId, mod]))

  const latest = await modrinthClient.getLatestVersionsFromHashes(hashes, {
    algorithm: 'sha1',
    gameVersions: [runtime.minecraft],
    loaders: getModrinthLoaders(runtime),
  })
  return Object.values(latest).flatMap((version): Newer[] => {
    const mod = byProject.get(version.project_id)
    const file = getModrinthPrimaryFile(version)
    return mod && file && version.id !== mod.modrinth!.versionId ? [[mod, getModrinthInstanceFile(version, file, 'mods')]] : []
  })
}

/** CurseForge is asked for each project alone, for so many at a time. */
const AT_ONCE = 8

async function findOnCurseforge(mods: ModFile[], runtime: RuntimeVersions, { skipVersion, cache }: Options): Promise<Newer[]> {
  const installed = skipVersion ? await curseforgeClient.getFiles(mods.map(({ curseforge }) => curseforge!.fileId)) : []
  const leftAlone = new Set(installed.filter(({ gameVersions }) => !gameVersions.includes(runtime.minecraft)).map(({ id }) => id))
  const candidates = mods.filter(({ curseforge }) => !leftAlone.has(curseforge!.fileId))

  async function find(mod: ModFile): Promise<Newer[]> {
    const { projectId, fileId } = mod.curseforge!
    const { data } = await getCached(useCurseforgeProjectFiles(projectId, runtime.minecraft, getCurseforgeLoaderType(runtime)), cache)
    return data[0] && data[0].id !== fileId ? [[mod, getCurseforgeInstanceFile(data[0], 'mods')]] : []
  }
  const found: Newer[] = []
  for (let start = 0; start < candidates.length; start += AT_ONCE) {
    const answers = await Promise.allSettled(candidates.slice(start, start + AT_ONCE).map(find))
    found.push(...answers.flatMap((answer) => (answer.status === 'fulfilled' ? answer.value : [])))
  }
  return found
}
