import type { RuntimeVersions } from '#shared/instances/Instance'
import { getLoaders } from '#shared/versions/getLoaders'
import type { ModFile, ModLoaderName } from '../ModFile.ts'
import { checkDependencies, combineCompatibility } from './checkDependencies.ts'
import { getAllowedLoaders, getProvidedRuntime } from './getProvidedRuntime.ts'

/** Ids of the game and its loaders in the requirements of mods. */
const VERSIONS = ['minecraft', 'forge', 'neoforge', 'fabricloader', 'quilt_loader']

const hasLoader = (runtime: RuntimeVersions) => Object.keys(getLoaders(runtime)).length > 0

/** Reasons why a game does not load a mod, the worst one last. */
enum Hindrance {
  None,
  /** The mod needs another version of the game or the loader. The game may still load it. */
  Version,
  /** The instance has no loader for this mod. */
  Loader,
}

/**
 * Returns the mods that an instance would no longer load with other versions.
 * @param from current versions. A mod that has the same problem with them is not lost, unless the instance gets its first mod
 * loader, or gets versions after it had lost them: the user then wants them for these mods.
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
    // A file without metadata needs some loader, but nothing tells which one.
    if (!modLoaders.length) return loaders.length ? Hindrance.None : Hindrance.Loader
    const loader = loaders.find((name) => modLoaders.includes(name))
    if (!loader) return Hindrance.Loader
    const needs = dependencies[loader]?.filter(({ modId }) => VERSIONS.includes(modId)) ?? []
    return combineCompatibility(checkDependencies(needs, provided)) === false ? Hindrance.Version : Hindrance.None
  }
}
