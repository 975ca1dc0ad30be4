import type { InstanceFile } from '#shared/instances/InstanceFile'
import { identifyMod, isSameMod } from '#shared/instances/modIdentity'
import type { InstanceFileUpdate } from '#shared/services/InstanceInstallService'

type Operation = InstanceFileUpdate['operation']

/** How the list shows what an installation does with a file. */
export const OPERATIONS: Record<Operation, { icon: string; color: string; isRemoval?: boolean }> = {
  add: { icon: 'add', color: 'success' },
  remove: { icon: 'delete', color: 'error', isRemoval: true },
  keep: { icon: 'save', color: 'info' },
  'backup-add': { icon: 'restore_page', color: 'success' },
  'backup-remove': { icon: 'restore_page', color: 'error', isRemoval: true },
}

export function countOperations(updates: InstanceFileUpdate[]) {
  const count = (...operations: Operation[]) => updates.filter(({ operation }) => operations.includes(operation)).length
  return { add: count('add', 'backup-add'), remove: count('remove', 'backup-remove'), keep: count('keep') }
}

/** All else is chosen by itself. */
const isVersioned = ({ path, modrinth, curseforge }: InstanceFile) => path.startsWith('mods/') || !!modrinth || !!curseforge

/**
 * Has the files of one mod chosen together: a mod whose new version is left out keeps its old one, and never has both.
 * @param before the chosen paths
 * @param after those that the user has made of them
 */
export function chooseTogether(files: InstanceFile[], before: string[], after: string[]): string[] {
  const isAdded = after.length > before.length
  const [more, fewer] = isAdded ? [after, new Set(before)] : [before, new Set(after)]
  const changed = new Set(more.filter((path) => !fewer.has(path)))
  const mods = files.filter(isVersioned).map((file) => ({ path: file.path, identity: identifyMod(file) }))
  const chosen = mods.filter(({ path }) => changed.has(path))
  const others = new Set(mods.flatMap(({ path, identity }) => (chosen.some((mod) => isSameMod(mod.identity, identity)) ? [path] : [])))
  return isAdded ? [...new Set([...after, ...others])] : after.filter((path) => !others.has(path))
}
