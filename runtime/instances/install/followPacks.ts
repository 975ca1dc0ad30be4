import { join } from 'node:path'
import type { ModGroup } from '#shared/instances/ModGroup'
import { identifyMod, isSameMod } from '#shared/instances/modIdentity'
import { getPathWhenOn } from '#shared/instances/switchedMods'
import type { InstanceFileUpdate } from '#shared/services/InstanceInstallService'
import { GROUPS } from '../content/InstanceModsGroupService.ts'
import { editPresent, renameChosenPacks } from '../renameChosenPacks.ts'
import { getGiven } from './keepSwitches.ts'

/**
 * Has the game go on with the packs that an update has brought under other names: its options are the player's, and stay. So do
 * the groups of its mods.
 */
export async function followPacks(instancePath: string, updates: InstanceFileUpdate[]): Promise<void> {
  await renameChosenPacks(instancePath, {
    resourcepacks: findRenamed(updates, 'resourcepacks/'),
    shaderpacks: findRenamed(updates, 'shaderpacks/'),
  })
  const mods = findRenamed(updates, 'mods/')
  if (mods.size > 0) await editPresent(join(instancePath, GROUPS), (text) => renameMods(text, mods))
}

/** The groups, with mods under other names. There, a mod has the same name on and off. */
function renameMods(text: string, mods: Map<string, string>): string {
  const names = new Map([...mods].map((pair) => pair.map(getPathWhenOn) as [string, string]))
  const groups: Record<string, ModGroup> = JSON.parse(text)
  for (const group of Object.values(groups)) group.files = [...new Set(group.files.map((file) => names.get(file) ?? file))]
  return JSON.stringify(groups, undefined, 2)
}

/** The new names of what lies in a folder, by the old ones. */
function findRenamed(updates: InstanceFileUpdate[], folder: string): Map<string, string> {
  const list = (end: string) =>
    updates
      .filter(({ file, operation }) => operation.endsWith(end) && file.path.startsWith(folder))
      .map(({ file }) => ({ name: file.path.slice(folder.length), identity: identifyMod(getGiven(file)) }))
  const added = list('add')
  return new Map(
    list('remove').flatMap(({ name, identity }) => {
      const next = added.find((each) => isSameMod(identity, each.identity))
      return next ? [[name, next.name]] : []
    }),
  )
}
