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
  /** Whether the mod depends on exactly this version. */
  isNamed: boolean
}

export interface Missing {
  missing: MissingDependency[]
  failures: unknown[]
}

export interface MissingOfMod extends Missing {
  /** Whether a retry would find nothing more. */
  isFinal: boolean
}

/** Create a new search for each check, as it caches answers. */
export function createMissingSearch(mods: ModFile[], fit: GameFit, cache: FetchCacheConfig) {
  function searchIn<Project, Version>(source: NeedsMarket<Project, Version>, toFile: (version: Version) => InstanceFile | undefined) {
    // Answers are cached, as dozens of mods may lack the same library.
    const market = { ...source, getProject: useMemoize(source.getProject), getVersions: useMemoize(source.getVersions) }
    return async (mod: ModFile, version: Version): Promise<MissingOfMod> => {
      const own = market.describeVersion(version)
      const { dependencies, lacking, failures } = await walkNeeds(market, version, {
        // Many mods run in games that they were not published for. Their libraries still have to suit the game.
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

/** Leaves one file of each library, as several mods may need it, and both markets may have it. */
export function withoutCopies(missing: MissingDependency[]): MissingDependency[] {
  const isSame = (one: MissingDependency, other: MissingDependency) => one.file.path === other.file.path || toPlainName(one.slug) === toPlainName(other.slug)
  const namedFirst = missing.toSorted((one, other) => Number(other.isNamed) - Number(one.isNamed))
  return namedFirst.filter((each) => namedFirst.find((other) => isSame(each, other)) === each)
}
