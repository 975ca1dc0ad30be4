import type { InstanceFileUpdate } from '#shared/services/InstanceInstallService'

type Operation = InstanceFileUpdate['operation']

/** Icon and colour of what an installation does with a file. */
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

/**
 * Selects or deselects all files of a mod together. A mod whose new version is deselected then keeps its old one, and never has both.
 * @param before paths that were selected
 * @param after paths that are selected after the user's click
 */
export function chooseTogether(updates: InstanceFileUpdate[], before: string[], after: string[]): string[] {
  const isAdded = after.length > before.length
  const [more, fewer] = isAdded ? [after, new Set(before)] : [before, new Set(after)]
  const changed = new Set(more.filter((path) => !fewer.has(path)))
  const mods = new Set(updates.flatMap(({ file, mod }) => (changed.has(file.path) ? (mod ?? []) : [])))
  const others = new Set(updates.flatMap(({ file, mod }) => (mods.has(mod!) ? [file.path] : [])))
  return isAdded ? [...new Set([...after, ...others])] : after.filter((path) => !others.has(path))
}
