import { join } from 'node:path'
import type { ModGroup } from '#shared/instances/ModGroup'
import { identifyMod, isSameMod } from '#shared/instances/modIdentity'
import type { InstanceFileUpdate } from '#shared/services/InstanceInstallService'
import { readSmallText } from '../../files/readSmallText.ts'
import { replaceContent } from '../../files/replaceContent.ts'
import { GROUPS } from '../content/InstanceModsGroupService.ts'
import { renamePacks } from '../gameOptions.ts'
import { parseProperties, setProperties } from '../properties.ts'
import { getGiven } from './keepSwitches.ts'

const SHADER_OPTIONS = ['optionsshaders.txt', 'config/iris.properties', 'config/oculus.properties']

/**
 * Has the game go on with the packs that an update has brought under other names: its options are the player's, and stay. So do
 * the groups of its mods.
 */
export async function followPacks(instancePath: string, updates: InstanceFileUpdate[]): Promise<void> {
  const edit = async (name: string, change: (text: string) => string) => {
    const text = await readSmallText(join(instancePath, name))
    const changed = text === undefined ? undefined : change(text)
    if (changed !== undefined && changed !== text) await replaceContent(join(instancePath, name), changed)
  }
  const packs = findRenamed(updates, 'resourcepacks/')
  if (packs.size > 0) await edit('options.txt', (text) => renamePacks(text, packs))
  const shaders = findRenamed(updates, 'shaderpacks/')
  for (const name of shaders.size > 0 ? SHADER_OPTIONS : []) {
    await edit(name, (text) => {
      const shaderPack = shaders.get(parseProperties(text).shaderPack ?? '')
      return shaderPack ? setProperties(text, { shaderPack }) : text
    })
  }
  const mods = findRenamed(updates, 'mods/')
  if (mods.size > 0) await edit(GROUPS, (text) => renameMods(text, mods))
}

/** The groups, with mods under other names. There, a mod has the same name on and off. */
function renameMods(text: string, mods: Map<string, string>): string {
  const names = new Map([...mods].map((pair) => pair.map((name) => name.replace(/\.disabled$/, '')) as [string, string]))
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
