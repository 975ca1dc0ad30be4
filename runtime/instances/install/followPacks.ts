import { join } from 'node:path'
import { identifyMod, isSameMod } from '#shared/instances/modIdentity'
import type { InstanceFileUpdate } from '#shared/services/InstanceInstallService'
import { readSmallText } from '../../files/readSmallText.ts'
import { replaceContent } from '../../files/replaceContent.ts'
import { renamePacks } from '../gameOptions.ts'
import { parseProperties, setProperties } from '../properties.ts'
import { getGiven } from './keepSwitches.ts'

const SHADER_OPTIONS = ['optionsshaders.txt', 'config/iris.properties', 'config/oculus.properties']

/** Has the game go on with the packs that an update has brought under other names: its options are the player's, and stay. */
export async function followPacks(instancePath: string, updates: InstanceFileUpdate[]): Promise<void> {
  const edit = async (name: string, change: (text: string) => string) => {
    const text = await readSmallText(join(instancePath, name))
    const changed = text === undefined ? undefined : change(text)
    if (changed !== undefined && changed !== text) await replaceContent(join(instancePath, name), changed)
  }
  const packs = findRenamed(updates, 'resourcepacks/')
  if (packs.size > 0) await edit('options.txt', (text) => renamePacks(text, packs))
  const shaders = findRenamed(updates, 'shaderpacks/')
  if (shaders.size === 0) return
  for (const name of SHADER_OPTIONS) {
    await edit(name, (text) => {
      const shaderPack = shaders.get(parseProperties(text).shaderPack ?? '')
      return shaderPack ? setProperties(text, { shaderPack }) : text
    })
  }
}

/** The new names of what lies in a folder, by the old ones. */
function findRenamed(updates: InstanceFileUpdate[], folder: string): Map<string, string> {
  const list = (end: string) => updates.filter(({ file, operation }) => operation.endsWith(end) && file.path.startsWith(folder)).map(({ file }) => file)
  const added = list('add')
  return new Map(
    list('remove').flatMap((file) => {
      const next = added.find((each) => isSameMod(identifyMod(getGiven(file)), identifyMod(getGiven(each))))
      return next ? [[file.path.slice(folder.length), next.path.slice(folder.length)]] : []
    }),
  )
}
