import type { RuntimeVersions } from '#shared/instances/Instance'
import { getLoaders } from '#shared/versions/getLoaders'
import type { ModFile, ModLoaderName } from '../ModFile.ts'
import { checkDependencies, combineCompatibility } from './checkDependencies.ts'
import { getAllowedLoaders, getProvidedRuntime } from './getProvidedRuntime.ts'

/** The game and its loaders, by the ids under which mods ask for them. */
const VERSIONS = ['minecraft', 'forge', 'neoforge', 'fabricloader', 'quilt_loader']

const hasLoader = (runtime: RuntimeVersions) => Object.keys(getLoaders(runtime)).length > 0

/** What keeps a game from loading a mod. The worst comes last. */
enum Hindrance {
  None,
  /** The mod is for another version of the game or the loader. Now and then it runs all the same. */
  Version,
  /** Nothing there loads such mods. */
  Loader,
}

/**
 * The mods that a game would no longer load if it got other versions.
 *
 * @param from what it has now. Mods that are no worse off than with that are not lost, unless a game without a mod loader
 *   gets one, or one that has lost its versions gets new ones: then they are what it gets these for.
 */
export function findLostMods(mods: readonly ModFile[], from: RuntimeVersions, to: RuntimeVersions): ModFile[] {
  const enabled = mods.filter((mod) => mod.enabled)
  const judgeThen = createJudge(enabled, to)
  const isAnew = !from.minecraft || (!hasLoader(from) && hasLoader(to))
  const judgeNow = isAnew ? () => Hindrance.None : createJudge(enabled, from)
  return enabled.filter((mod) => judgeThen(mod) > judgeNow(mod))
}

function createJudge(enabled: ModFile[], runtime: RuntimeVersions) {
  const loaders: ModLoaderName[] = [...getAllowedLoaders(runtime, enabled), ...(runtime.liteloader ? (['liteloader'] as const) : [])]
  const provided = getProvidedRuntime(runtime, undefined, enabled)
  return ({ modLoaders, dependencies }: ModFile): Hindrance => {
    // Of a file that says nothing of itself one only knows that it needs some loader.
    if (!modLoaders.length) return loaders.length ? Hindrance.None : Hindrance.Loader
    const loader = loaders.find((name) => modLoaders.includes(name))
    if (!loader) return Hindrance.Loader
    const needs = dependencies[loader]?.filter(({ modId }) => VERSIONS.includes(modId)) ?? []
    return combineCompatibility(checkDependencies(needs, provided)) === false ? Hindrance.Version : Hindrance.None
  }
}
