import type { Instance } from '#shared/instances/Instance'
import { makeUniqueName } from '#shared/instances/makeUniqueName'

/**
 * The name that a game gets with another version of its modpack, if its own bears the old one, as those of new games do. What
 * follows the version tells copies apart.
 */
export function nameUpgraded(game: Instance, version: string | undefined, instances: readonly Instance[]): string {
  const { name, path } = game
  const before = findVersion(game)
  const [title] = name.split(`-${before}`)
  const rest = name.slice(`${title}-${before}`.length)
  if (!before || !version || !title || title === name || !/^-?\d*$/.test(rest)) return name
  return makeUniqueName(
    `${title}-${version}`,
    instances.flatMap((each) => (each.path === path ? [] : each.name)),
  )
}

/** An export gives a game another version, and leaves its name alone. */
function findVersion({ name, modpackVersion, runtime }: Instance): string | undefined {
  if (!modpackVersion || name.includes(`-${modpackVersion}`)) return modpackVersion
  const [, written] = /-(\d+(?:\.\d+)+)(?:-\d+)?$/.exec(name) ?? []
  return written === runtime.minecraft ? undefined : written
}
