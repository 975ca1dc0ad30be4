import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { RuntimeVersions } from '#shared/instances/Instance'
import { getSwitchedPath } from '#shared/instances/switchedMods'
import type { ModFile } from '../../instance/mods/ModFile.ts'
import { curseforgeClient, modrinthClient } from '../../market/clients.ts'
import { type GameFit, getModFit, getCompatibleLoaders, narrowFit } from '../../market/GameFit.ts'
import { isRuntimeWithoutLoader } from '../../market/loaders.ts'
import { useCurseforgeProjectFiles } from '../../market/projects.ts'
import { getCached, type FetchCacheConfig } from '../../shell/cache/fetchCache.ts'
import { ExplainedFailure } from '../../shell/notifications/ExplainedFailure.ts'
import { describeMod } from '../describeMod.ts'
import { createMissingSearch, fromCurseforge, fromModrinth, type MissingDependency, type MissingOfMod } from './createMissingSearch.ts'
import { joinFindings } from './joinFindings.ts'

/** Markets that are searched for newer files, by the user's choice. The second one is for mods that the first does not have. */
export const UPGRADE_POLICIES = {
  modrinth: ['modrinth', 'curseforge'],
  curseforge: ['curseforge', 'modrinth'],
  modrinthOnly: ['modrinth'],
  curseforgeOnly: ['curseforge'],
} as const
export type UpgradePolicy = keyof typeof UPGRADE_POLICIES
type Market = (typeof UPGRADE_POLICIES)[UpgradePolicy][number]

interface UpgradePlan {
  mod: ModFile
  file: InstanceFile
  missing: MissingDependency[]
  updating: boolean
  /** Name of the installed file that the upgrade replaces. */
  filePath: string
}

interface Options {
  policy: UpgradePolicy
  /** Whether to skip mods whose installed file is for another version of the game, as the user has chosen that file on purpose. */
  skipVersion: boolean
  hasCurseforge: boolean
  cache: FetchCacheConfig
  /** Called with all upgrades found so far, whenever a market has answered. */
  onFound?(found: Upgrades): void
}

type Newer = [mod: ModFile, file: InstanceFile, findMissing: (search: ReturnType<typeof createMissingSearch>) => Promise<MissingOfMod>]
/** Returns the game version and mod loaders that the next version of a mod has to suit. */
type GetFit = (mod: ModFile) => GameFit

export interface Upgrades {
  /** Available upgrades, by the ids of the mods' rows. */
  plans: ReadonlyMap<string, UpgradePlan>
  failures: unknown[]
}

/**
 * Looks for newer files that run in the instance. Skips a mod when a market does not tell what its newest file needs. `failures`
 * contains these errors, and dependencies that cannot be installed.
 */
export async function findUpgrades(mods: ModFile[], runtime: RuntimeVersions, options: Options): Promise<Upgrades> {
  const fit = getModFit(runtime)
  // If the instance has no mod loader, the next version has to be for the same one as the installed file.
  const getFit: GetFit = ({ modLoaders }) => (isRuntimeWithoutLoader(runtime) ? narrowFit(fit, { gameVersions: [], loaders: modLoaders }) : fit)
  const search = createMissingSearch(mods, fit, options.cache)

  async function findOn(market: Market, candidates: ModFile[]): Promise<Upgrades> {
    const newer = await (market === 'modrinth' ? findOnModrinth : findOnCurseforge)(candidates, getFit, options)
    // Only look for the dependencies of enabled mods: disabled ones stay disabled after the upgrade, and need none.
    const needs = await Promise.all(newer.map(async ([mod, , findMissing]) => (mod.enabled ? findMissing(search) : NO_NEEDS)))
    const plans = newer.flatMap(([mod, file], index): [string, UpgradePlan][] => {
      const { missing, isFinal } = needs[index]
      const path = mod.enabled ? file.path : getSwitchedPath(file.path)
      return !isFinal ? [] : [[describeMod(mod).id, { mod, file: { ...file, path }, missing, updating: false, filePath: mod.fileName }]]
    })
    return { plans: new Map(plans), failures: needs.flatMap(({ failures }) => failures) }
  }

  // Skip disabled files of mods that are also enabled in another version: the user has chosen that version.
  const used = new Set(mods.filter(({ enabled }) => enabled).map((mod) => describeMod(mod).id))
  const pending = mods.filter((mod) => mod.enabled || !used.has(describeMod(mod).id))
  const markets = UPGRADE_POLICIES[options.policy].filter((market) => market === 'modrinth' || options.hasCurseforge)
  if (!markets.length) return { ...NOTHING, failures: [new ExplainedFailure('errors.MarketKeyMissing', {})] }
  const searches = markets.map(async (market, place) => {
    const candidates = pending.filter((mod) => mod[market] && !markets.slice(0, place).some((earlier) => mod[earlier]))
    return candidates.length ? findOn(market, candidates).catch((error) => ({ ...NOTHING, failures: [error] })) : NOTHING
  })
  const join = (parts: Upgrades[]) => ({
    plans: new Map(parts.flatMap(({ plans }) => [...plans])),
    failures: parts.flatMap(({ failures }) => failures),
  })
  return joinFindings(searches, join, options.onFound)
}

const NOTHING: Upgrades = { plans: new Map(), failures: [] }
const NO_NEEDS: MissingOfMod = { missing: [], failures: [], isFinal: true }

async function findOnModrinth(mods: ModFile[], getFit: GetFit, { skipVersion }: Options): Promise<Newer[]> {
  const installed = skipVersion
    ? await modrinthClient.getProjectVersionsByHash(
        mods.map(({ hash }) => hash),
        'sha1',
      )
    : {}
  const isLeftAlone = (mod: ModFile) => installed[mod.hash] && !installed[mod.hash].game_versions.includes(getFit(mod).minecraft)
  const candidates = mods.filter((mod) => !isLeftAlone(mod))

  const fits = new Map(candidates.map((mod) => [getFit(mod).loaders.join(), getFit(mod)]))
  const found = await Promise.all(
    [...fits].map(([loaders, fit]) =>
      findLatest(
        candidates.filter((mod) => getFit(mod).loaders.join() === loaders),
        fit,
      ),
    ),
  )
  const latest = Object.assign({}, ...found) as Awaited<ReturnType<typeof findLatest>>
  return candidates.flatMap((mod): Newer[] => {
    const version = latest[mod.hash]
    const file = version && fromModrinth(version)
    return file && version.id !== mod.modrinth!.versionId ? [[mod, file, (search) => search.modrinth(mod, version)]] : []
  })
}

/** Finds the latest versions of mods on Modrinth, by the digests of the installed files. */
async function findLatest(mods: ModFile[], fit: GameFit) {
  const ask = (hashes: string[], loaders: string[]) =>
    modrinthClient.getLatestVersionsFromHashes(hashes, { algorithm: 'sha1', gameVersions: [fit.minecraft], loaders })
  const hashes = mods.map(({ hash }) => hash)
  const latest = await ask(hashes, fit.loaders)
  const left = hashes.filter((hash) => !latest[hash])
  const standIns = getCompatibleLoaders(fit)
  return left.length && standIns.length ? { ...latest, ...(await ask(left, standIns)) } : latest
}

/** Number of parallel requests to CurseForge, which has to be asked for each mod. */
const AT_ONCE = 8

async function findOnCurseforge(mods: ModFile[], getFit: GetFit, { skipVersion, cache }: Options): Promise<Newer[]> {
  const installed = skipVersion ? await curseforgeClient.getFiles(mods.map(({ curseforge }) => curseforge!.fileId)) : []
  const gameVersions = new Map(installed.map((file) => [file.id, file.gameVersions]))
  const candidates = mods.filter((mod) => gameVersions.get(mod.curseforge!.fileId)?.includes(getFit(mod).minecraft) ?? true)

  async function find(mod: ModFile): Promise<Newer[]> {
    const { projectId, fileId } = mod.curseforge!
    const [newest] = await getCached(useCurseforgeProjectFiles(projectId, getFit(mod)), cache)
    return newest && newest.id !== fileId ? [[mod, fromCurseforge(newest), (search) => search.curseforge(mod, newest)]] : []
  }
  const found: Newer[] = []
  for (let start = 0; start < candidates.length; start += AT_ONCE) {
    const answers = await Promise.allSettled(candidates.slice(start, start + AT_ONCE).map(find))
    found.push(...answers.flatMap((answer) => (answer.status === 'fulfilled' ? answer.value : [])))
  }
  return found
}
