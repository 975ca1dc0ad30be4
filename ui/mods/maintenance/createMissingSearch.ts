import { useMemoize } from '@vueuse/core'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { CurseforgeFile } from '#shared/market/curseforge'
import { getCurseforgeInstanceFile, getModrinthInstanceFile, getModrinthPrimaryFile } from '#shared/market/marketFiles'
import type { ModrinthVersion } from '#shared/market/modrinth'
import type { ModFile } from '../../instance/mods/ModFile.ts'
import { createCurseforgeNeeds } from '../../market/dependencies/curseforgeDependencies.ts'
import { findProviders, toPlainName } from '../../market/dependencies/findInstalled.ts'
import { createModrinthNeeds } from '../../market/dependencies/modrinthDependencies.ts'
import type { NeedsMarket } from '../../market/dependencies/NeedsMarket.ts'
import { walkNeeds } from '../../market/dependencies/walkNeeds.ts'
import { type GameFit, narrowFit, suitsGame } from '../../market/GameFit.ts'
import type { FetchCacheConfig } from '../../shell/cache/fetchCache.ts'

export interface MissingDependency {
  file: InstanceFile
  requiredBy: ModFile
  slug: string
  /** Whether `requiredBy` depends on exactly this version of the library. */
  isNamed: boolean
}

export interface Missing {
  missing: MissingDependency[]
  failures: unknown[]
}

export interface MissingOfMod extends Missing {
  /** Whether a retry would find no more missing libraries. */
  isFinal: boolean
}

/**
 * Returns functions that find the missing dependencies of a mod at each market. They cache the answers, so create new ones for
 * each check.
 */
export function createMissingSearch(mods: ModFile[], fit: GameFit, cache: FetchCacheConfig) {
  function searchIn<Project, Version>(source: NeedsMarket<Project, Version>, toFile: (version: Version) => InstanceFile | undefined) {
    // Dozens of mods may lack the same library, so the market's answers are cached.
    const market = { ...source, getProject: useMemoize(source.getProject), getVersions: useMemoize(source.getVersions) }
    return async (mod: ModFile, version: Version): Promise<MissingOfMod> => {
      const own = market.describeVersion(version)
      const { dependencies, lacking, failures } = await walkNeeds(market, version, {
        // If the mod was published for another game version or mod loader, its libraries still have to suit the instance.
        fit: suitsGame(fit, own) ? narrowFit(fit, own) : fit,
        kind: 'mod',
        title: mod.name,
        has: (project) => findProviders(mods, market.name, project).length > 0,
        onlyMissing: true,
      })
      const missing = dependencies.flatMap(({ version: needed, slug, isNamed }) => {
        const file = toFile(needed)
        return file ? { file, requiredBy: mod, slug, isNamed } : []
      })
      return { missing, failures: [...lacking, ...failures], isFinal: !failures.length }
    }
  }
  return { modrinth: searchIn(createModrinthNeeds(cache), fromModrinth), curseforge: searchIn(createCurseforgeNeeds(cache), fromCurseforge) }
}

export function fromModrinth(version: ModrinthVersion): InstanceFile | undefined {
  const file = getModrinthPrimaryFile(version)
  return file && getModrinthInstanceFile(version, file, 'mods')
}

export const fromCurseforge = (file: CurseforgeFile) => getCurseforgeInstanceFile(file, 'mods')

export const isInstalled = ({ file: { modrinth, curseforge }, slug }: MissingDependency, mods: ModFile[]) =>
  findProviders(mods, modrinth ? 'modrinth' : 'curseforge', { id: `${(modrinth ?? curseforge)?.projectId}`, slug }).length > 0

/** Removes duplicates from the missing libraries, as several mods may need the same one, and both markets may have it. */
export function withoutCopies(missing: MissingDependency[]): MissingDependency[] {
  const isSame = (one: MissingDependency, other: MissingDependency) => one.file.path === other.file.path || toPlainName(one.slug) === toPlainName(other.slug)
  const namedFirst = missing.toSorted((one, other) => Number(other.isNamed) - Number(one.isNamed))
  return namedFirst.filter((each) => namedFirst.find((other) => isSame(each, other)) === each)
}
