import type { Instance } from '#shared/instances/Instance'
import { makeUniqueName } from '#shared/instances/makeUniqueName'

/** The name of a game once its modpack has another version: new games are called "Title-1.0", which would no longer be true. */
export function nameUpgraded({ name, path, modpackVersion }: Instance, version: string | undefined, instances: readonly Instance[]): string {
  const ending = `-${modpackVersion}`
  if (!modpackVersion || !version || !name.endsWith(ending)) return name
  return makeUniqueName(
    `${name.slice(0, -ending.length)}-${version}`,
    instances.flatMap((each) => (each.path === path ? [] : each.name)),
  )
}
