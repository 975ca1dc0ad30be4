import { join } from 'node:path'
import type { InstalledFile } from '#shared/instances/InstanceFile'
import { readSmallText } from '../../files/readSmallText.ts'
import { parseProperties } from '../properties.ts'

/** The mods that draw with a shader pack keep there which one it is, and modpacks bring these files to choose theirs. */
const SHADER_SETTINGS = ['config/iris.properties', 'config/oculus.properties']

/**
 * Whether a file of a game says that it is drawn with a shader pack of the player's, or with none, though a modpack brings the
 * file. Whoever goes on with a pack of the modpack gets what its next version has in its place.
 */
export async function hasOwnShaders(instancePath: string, path: string, modpackFiles: InstalledFile[]): Promise<boolean> {
  if (!SHADER_SETTINGS.includes(path)) return false
  const text = await readSmallText(join(instancePath, path)).catch(() => undefined)
  const { shaderPack, enableShaders } = parseProperties(text ?? '')
  if (!shaderPack || enableShaders === 'false') return true
  // One that is unpacked has many files.
  return !modpackFiles.some((file) => `${file.path}/`.startsWith(`shaderpacks/${shaderPack}/`))
}
