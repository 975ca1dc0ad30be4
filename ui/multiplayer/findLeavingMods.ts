import type { InstanceFileUpdate } from '#shared/services/InstanceInstallService'

/** Returns the file names of the mods that an installation removes without bringing another version of them. */
export function findLeavingMods(updates: InstanceFileUpdate[]): string[] {
  const staying = new Set(updates.flatMap(({ operation, mod }) => (operation.endsWith('remove') ? [] : mod)))
  return updates.filter(({ mod }) => !staying.has(mod)).map(({ file }) => file.path.replace('mods/', ''))
}
