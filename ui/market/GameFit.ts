import type { RuntimeVersions } from '#shared/instances/Instance'
import { getLatestVersion } from '#shared/versions/versionOrder'
import { getModrinthLoaders } from './loaders.ts'

/** What suits a game: files for this version of it, and for one of these mod loaders. What is empty does not matter. */
export interface GameFit {
  minecraft: string
  /** By Modrinth's names. */
  loaders: string[]
}

/** What a file was published for. */
export interface Suitability {
  gameVersions: string[]
  /** By Modrinth's names. */
  loaders: string[]
}

/** The loaders that a game can be given, by Modrinth's names. */
const KNOWN_LOADERS = ['fabric', 'quilt', 'forge', 'neoforge']

/** @param chosen the loader that the user looks for, which counts for as long as the game has none */
export function getModFit(runtime: RuntimeVersions, chosen?: string): GameFit {
  const own = getModrinthLoaders(runtime)
  return { minecraft: runtime.minecraft, loaders: own.length ? own : chosen ? [chosen] : KNOWN_LOADERS }
}

/** The loaders whose files a game runs too, where there are none for its own. */
export function getStandIns({ minecraft, loaders }: GameFit): string[] {
  if (loaders.length !== 1) return []
  if (loaders[0] === 'quilt') return ['fabric']
  // With the next version of the game the two went separate ways.
  return loaders[0] === 'neoforge' && minecraft === '1.20.1' ? ['forge'] : []
}

/** All loaders whose files a game runs. */
export const getRunningLoaders = (fit: GameFit) => [...fit.loaders, ...getStandIns(fit)]

/** Whether a game runs a file, by what the file was published for. */
export function suitsGame(fit: GameFit, file: Suitability): boolean {
  const hasLoader = !fit.loaders.length || !!shareLoaders(getRunningLoaders(fit), file)
  return hasLoader && file.gameVersions.includes(fit.minecraft)
}

/**
 * What suits both a game and a file in it, such as all that the file needs. Only what the game leaves open is up to the
 * file, or what the user has picked although the game cannot run it.
 */
export function narrowFit(fit: GameFit, file: Suitability): GameFit {
  const suits = !file.gameVersions.length || file.gameVersions.includes(fit.minecraft)
  return {
    minecraft: suits ? fit.minecraft : getLatestVersion(file.gameVersions)!,
    loaders: file.loaders.length ? (shareLoaders(fit.loaders, file) ?? shareLoaders(getStandIns(fit), file) ?? file.loaders) : fit.loaders,
  }
}

/**
 * The same game in the versions next to its own that a file names too, the nearest first. They differ so little that authors
 * often mark a library for one of them alone.
 */
export function getNeighbours(fit: GameFit, { gameVersions }: Suitability): GameFit[] {
  const [line, patch] = splitVersion(fit.minecraft)
  const getDistance = (minecraft: string) => Math.abs(splitVersion(minecraft)[1] - patch)
  const neighbours = gameVersions.filter((minecraft) => minecraft !== fit.minecraft && splitVersion(minecraft)[0] === line)
  return neighbours.sort((one, other) => getDistance(one) - getDistance(other)).map((minecraft) => ({ ...fit, minecraft }))
}

/** Such as "1.20" and 4. */
function splitVersion(minecraft: string): [line: string, patch: number] {
  const [major, minor, patch = '0'] = minecraft.split('.')
  return [`${major}.${minor}`, parseInt(patch)]
}

/** The game as it would be with the loaders that a file names beside those of the game; nothing when there are none. */
export function getOtherLoaders(fit: GameFit, { loaders }: Suitability): GameFit | undefined {
  const own = getRunningLoaders(fit)
  const others = loaders.filter((name) => !own.includes(name))
  return others.length ? { ...fit, loaders: others } : undefined
}

function shareLoaders(loaders: string[], file: { loaders: string[] }): string[] | undefined {
  const shared = loaders.filter((name) => file.loaders.includes(name))
  return shared.length ? shared : undefined
}
