import type { Instance } from '#shared/instances/Instance'
import { makeUniqueName } from '#shared/instances/makeUniqueName'

/**
 * The name that a game gets with another version of its modpack, if its own bears the old one, as those of new games do. What
 * follows the version tells copies apart.
 */
export function nameUpgraded({ name, modpackVersion: before, path }: Instance, version: string | undefined, instances: readonly Instance[]): string {
  const [title] = name.split(`-${before}`)
  const rest = name.slice(`${title}-${before}`.length)
  if (!before || !version || !title || title === name || !/^-?\d*$/.test(rest)) return name
  return makeUniqueName(`${title}-${version}`, instances.flatMap((each) => (each.path === path ? [] : each.name)))
}
