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
