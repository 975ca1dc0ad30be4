import type { RuntimeVersions } from '#shared/instances/Instance'
import { makeUniqueName } from '#shared/instances/makeUniqueName'

/** Returns the name for an instance that the user does not name: its versions. Empty while they are unknown. */
export function getDefaultName(runtime: RuntimeVersions, takenNames: readonly string[]): string {
  const loader = (['forge', 'liteloader', 'fabricLoader', 'quiltLoader'] as const).find((name) => runtime[name])
  return makeUniqueName(runtime.minecraft + (loader ? `-${loader}${runtime[loader]}` : ''), takenNames)
}

/** Returns the translation key of the reason why an instance cannot have this name, or undefined if it can. */
export function findNameProblem(name: string, takenNames: readonly string[]): string | undefined {
  if (!name.trim()) return 'instance.requireName'
  if (takenNames.includes(name.trim())) return 'instance.duplicatedName'
  return /\p{Script=Cyrillic}/u.test(name) ? 'instance.nameNoCyrillic' : undefined
}
