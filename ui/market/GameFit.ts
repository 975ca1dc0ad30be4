import type { RuntimeVersions } from '#shared/instances/Instance'
import { getLatestVersion } from '#shared/versions/versionOrder'
import { getModrinthLoaders } from './loaders.ts'

/** The game version and mod loaders that files have to be for. An empty value does not restrict a search. */
export interface GameFit {
  minecraft: string
  /** Names of the mod loaders, as Modrinth writes them, such as "fabric". */
  loaders: string[]
}

export interface Suitability {
  gameVersions: string[]
  /** Names of the mod loaders that run the file, as Modrinth writes them. */
  loaders: string[]
}

/** Mod loaders that can be installed into a game, by Modrinth's names. */
export const KNOWN_LOADERS = ['fabric', 'quilt', 'forge', 'neoforge']

/**
 * Returns what a mod has to suit to run in an instance.
 * @param chosen the mod loader that the user searches for; ignored when the instance has one
 */
export function getModFit(runtime: RuntimeVersions, chosen?: string): GameFit {
  const own = getModrinthLoaders(runtime)
  return { minecraft: runtime.minecraft, loaders: own.length ? own : chosen ? [chosen] : KNOWN_LOADERS }
}

/** Returns other mod loaders whose files a game also runs. */
export function getCompatibleLoaders({ minecraft, loaders }: GameFit): string[] {
  if (loaders.length !== 1) return []
  if (loaders[0] === 'quilt') return ['fabric']
  // Later versions of NeoForge no longer run Forge's mods.
  return loaders[0] === 'neoforge' && minecraft === '1.20.1' ? ['forge'] : []
}

export const getRunningLoaders = (fit: GameFit) => [...fit.loaders, ...getCompatibleLoaders(fit)]

export function suitsGame(fit: GameFit, file: Suitability): boolean {
  const hasLoader = !fit.loaders.length || !!shareLoaders(getRunningLoaders(fit), file)
  return hasLoader && file.gameVersions.includes(fit.minecraft)
}

/**
 * The game that a file's dependencies have to suit. If the user has picked a file that the game cannot run, the file's own versions
 * and mod loaders count.
 */
export function narrowFit(fit: GameFit, file: Suitability): GameFit {
  const suits = !file.gameVersions.length || file.gameVersions.includes(fit.minecraft)
  return {
    minecraft: suits ? fit.minecraft : getLatestVersion(file.gameVersions)!,
    loaders: file.loaders.length ? (shareLoaders(fit.loaders, file) ?? shareLoaders(getCompatibleLoaders(fit), file) ?? file.loaders) : fit.loaders,
  }
}

/**
 * Variants of `fit` for other patch versions of the game that the file supports, nearest first. These differ so little that
 * authors often publish a library for only one of them.
 */
export function getNeighbours(fit: GameFit, { gameVersions }: Suitability): GameFit[] {
  const [line, patch] = splitVersion(fit.minecraft)
  const getDistance = (minecraft: string) => Math.abs(splitVersion(minecraft)[1] - patch)
  const neighbours = gameVersions.filter((minecraft) => minecraft !== fit.minecraft && splitVersion(minecraft)[0] === line)
  return neighbours.sort((one, other) => getDistance(one) - getDistance(other)).map((minecraft) => ({ ...fit, minecraft }))
}

/** Splits "1.20.4" into "1.20" and 4. */
function splitVersion(minecraft: string): [line: string, patch: number] {
  const [major, minor, patch = '0'] = minecraft.split('.')
  return [`${major}.${minor}`, parseInt(patch)]
}

/** Variant of `fit` with those of the mod loaders whose mods the game cannot run. Undefined when there are none. */
export function getOtherLoaders(fit: GameFit, loaders: string[]): GameFit | undefined {
  const own = getRunningLoaders(fit)
  const others = loaders.filter((name) => !own.includes(name))
  return others.length ? { ...fit, loaders: others } : undefined
}

function shareLoaders(loaders: string[], file: { loaders: string[] }): string[] | undefined {
  const shared = loaders.filter((name) => file.loaders.includes(name))
  return shared.length ? shared : undefined
}
