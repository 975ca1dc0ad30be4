import { constants } from 'node:fs'
import { join } from 'node:path'
import { parseShaderOptions } from '#shared/instances/shaderOptions'
import { copyFile } from '../files/copyFile.ts'
import { EEXIST_ERROR, ENOENT_ERROR, isSystemError } from '../files/presence.ts'
import { readSmallText } from '../files/readSmallText.ts'
import { replaceContent } from '../files/replaceContent.ts'
import { renamePacks } from './gameOptions.ts'
import { setOptionLines } from './optionLines.ts'
import { parseProperties, setProperties } from './properties.ts'

const OPTIFINE_OPTIONS = 'optionsshaders.txt'
const SHADER_PROPERTIES = ['config/iris.properties', 'config/oculus.properties']

type NewNames = ReadonlyMap<string, string>

/** Has the game's settings name the packs of its folders by the new names of their files. What was set in a shader pack stays so. */
export async function renameChosenPacks(
  instancePath: string,
  { resourcepacks: packs = new Map(), shaderpacks: shaders = new Map() }: { resourcepacks?: NewNames; shaderpacks?: NewNames },
): Promise<void> {
  if (packs.size > 0) await editPresent(join(instancePath, 'options.txt'), (text) => renamePacks(text, packs))
  if (shaders.size === 0) return
  // There, names stand as they are.
  await editPresent(join(instancePath, OPTIFINE_OPTIONS), (text) => {
    const shaderPack = shaders.get(parseShaderOptions(text).shaderPack)
    return shaderPack ? setOptionLines(text, '=', { shaderPack }) : text
  })
  for (const name of SHADER_PROPERTIES) {
    await editPresent(join(instancePath, name), (text) => {
      const shaderPack = shaders.get(parseProperties(text).shaderPack ?? '')
      return shaderPack ? setProperties(text, { shaderPack }) : text
    })
  }
  for (const [name, successor] of shaders) await copyShaderSettings(join(instancePath, 'shaderpacks'), name, successor)
}

/** What the player has set in a shader pack lies beside it, under its name. Any that the new one has by now are left alone. */
const copyShaderSettings = (folder: string, name: string, successor: string) =>
  copyFile(join(folder, `${name}.txt`), join(folder, `${successor}.txt`), constants.COPYFILE_EXCL).catch((error) => {
    if (!isSystemError(error, ENOENT_ERROR, EEXIST_ERROR)) throw error
  })

/** Changes a text, if there is one. */
export async function editPresent(path: string, change: (text: string) => string) {
  const text = await readSmallText(path)
  const changed = text === undefined ? undefined : change(text)
  if (changed !== undefined && changed !== text) await replaceContent(path, changed)
}
