import type { RuntimeVersions } from '#shared/instances/Instance'
import { makeUniqueName } from '#shared/instances/makeUniqueName'

/** The name of an instance that the user gives none: what it runs. Empty while that is not known. */
export function getDefaultName(runtime: RuntimeVersions, takenNames: readonly string[]): string {
  const loader = (['forge', 'liteloader', 'fabricLoader', 'quiltLoader'] as const).find((name) => runtime[name])
  return makeUniqueName(runtime.minecraft + (loader ? `-${loader}${runtime[loader]}` : ''), takenNames)
}

/** The message that says why an instance cannot have this name, if it cannot. */
export function findNameProblem(name: string, takenNames: readonly string[]): string | undefined {
  if (!name.trim()) return 'instance.requireName'
  if (takenNames.includes(name.trim())) return 'instance.duplicatedName'
  return /\p{Script=Cyrillic}/u.test(name) ? 'instance.nameNoCyrillic' : undefined
}
