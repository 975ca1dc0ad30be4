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

/** Updates the packs that are chosen in the game's settings after their files were renamed. */
export async function renameChosenPacks(
  instancePath: string,
  { resourcepacks: packs = new Map(), shaderpacks: shaders = new Map() }: { resourcepacks?: NewNames; shaderpacks?: NewNames },
): Promise<void> {
  if (packs.size > 0) await editPresent(join(instancePath, 'options.txt'), (text) => renamePacks(text, packs))
  if (shaders.size === 0) return
  // OptiFine does not escape names.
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

/** Copies the settings of a shader pack, which are in a file beside it. Existing settings of the new pack are kept. */
const copyShaderSettings = (folder: string, name: string, successor: string) =>
  copyFile(join(folder, `${name}.txt`), join(folder, `${successor}.txt`), constants.COPYFILE_EXCL).catch((error) => {
    if (!isSystemError(error, ENOENT_ERROR, EEXIST_ERROR)) throw error
  })

/** Changes the text of a file, if it exists. */
export async function editPresent(path: string, change: (text: string) => string) {
  const text = await readSmallText(path)
  const changed = text === undefined ? undefined : change(text)
  if (changed !== undefined && changed !== text) await replaceContent(path, changed)
}
