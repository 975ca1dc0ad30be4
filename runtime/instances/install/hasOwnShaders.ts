import { join } from 'node:path'
import type { InstalledFile } from '#shared/instances/InstanceFile'
import { readSmallText } from '../../files/readSmallText.ts'
import { parseProperties } from '../properties.ts'

/** Settings of shader mods, which name the selected shader pack. Modpacks contain them to select their own pack. */
const SHADER_SETTINGS = ['config/iris.properties', 'config/oculus.properties']

/**
 * Whether a file is such a settings file in which the player has selected no shader pack, or one that is not from the modpack. An update
 * may only replace the file otherwise.
 */
export async function hasOwnShaders(instancePath: string, path: string, modpackFiles: InstalledFile[]): Promise<boolean> {
  if (!SHADER_SETTINGS.includes(path)) return false
  const text = await readSmallText(join(instancePath, path)).catch(() => undefined)
  const { shaderPack, enableShaders } = parseProperties(text ?? '')
  if (!shaderPack || enableShaders === 'false') return true
  // An unpacked shader pack is a folder with many files.
  return !modpackFiles.some((file) => `${file.path}/`.startsWith(`shaderpacks/${shaderPack}/`))
}
