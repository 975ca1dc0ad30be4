import { join } from 'node:path'
import type { ModGroup } from '#shared/instances/ModGroup'
import { getPathWhenOn } from '#shared/instances/switchedMods'
import type { InstanceFileUpdate } from '#shared/services/InstanceInstallService'
import { GROUPS } from '../content/InstanceModsGroupService.ts'
import { editPresent, renameChosenPacks } from '../renameChosenPacks.ts'

/**
 * After an update, replaces the names of old files in the game's options and in the groups of mods. So the game keeps the packs
 * that the player has chosen.
 */
export async function renameInSettings(instancePath: string, updates: InstanceFileUpdate[]): Promise<void> {
  await renameChosenPacks(instancePath, {
    resourcepacks: findRenamed(updates, 'resourcepacks/'),
    shaderpacks: findRenamed(updates, 'shaderpacks/'),
  })
  const mods = findRenamed(updates, 'mods/')
  if (mods.size > 0) await editPresent(join(instancePath, GROUPS), (text) => renameMods(text, mods))
}

/** Renames mods in the text of the file of mod groups. There, a mod has the same name on and off. */
function renameMods(text: string, mods: Map<string, string>): string {
  const names = new Map([...mods].map((pair) => pair.map(getPathWhenOn) as [string, string]))
  const groups: Record<string, ModGroup> = JSON.parse(text)
  for (const group of Object.values(groups)) group.files = [...new Set(group.files.map((file) => names.get(file) ?? file))]
  return JSON.stringify(groups, undefined, 2)
}

/** New names of the updated files in a folder, by their old names. */
function findRenamed(updates: InstanceFileUpdate[], folder: string): Map<string, string> {
  const list = (end: string) =>
    updates.flatMap(({ file, operation, mod }) =>
      operation.endsWith(end) && file.path.startsWith(folder) ? [[mod, file.path.slice(folder.length)] as const] : [],
    )
  const added = new Map(list('add'))
  return new Map(list('remove').flatMap(([mod, name]) => (mod !== undefined && added.has(mod) ? [[name, added.get(mod)!]] : [])))
}
