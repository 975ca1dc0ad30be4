import type { ShaderOptions } from '../instances/shaderOptions.ts'
import type { GameOptions, GameOptionsState } from '../state/GameOptionsState.ts'
import type { SharedState } from '../state/StateClass.ts'

export interface EditShaderOptions {
  instancePath: string
  /** The file name of the pack, or "" for none. */
  shaderPack: string
}

export interface ReplacePacks {
  instancePath: string
  folder: 'resourcepacks' | 'shaderpacks'
  /** The paths of packs. */
  files: string[]
  /** The path of the one that takes their place. */
  successor: string
}

/** Reads and writes the settings files that the game, its shader mods and its server keep in an instance. */
export interface InstanceOptionsServiceMethods {
  getGameOptions(instancePath: string): Promise<GameOptions>
  editGameSetting(options: GameOptions & { instancePath: string }): Promise<void>

  /** Those of OptiFine. */
  getShaderOptions(instancePath: string): Promise<ShaderOptions>
  editShaderOptions(options: EditShaderOptions): Promise<void>
  getIrisShaderOptions(instancePath: string): Promise<Partial<ShaderOptions>>
  editIrisShaderOptions(options: EditShaderOptions): Promise<void>
  getOculusShaderOptions(instancePath: string): Promise<Partial<ShaderOptions>>
  editOculusShaderOptions(options: EditShaderOptions): Promise<void>

  /** Has the game use a pack where it used others. */
  replacePacks(options: ReplacePacks): Promise<void>

  getServerProperties(instancePath: string): Promise<Record<string, string>>
  setServerProperties(instancePath: string, properties: Record<string, unknown>): Promise<void>
  /** Whether the player has agreed to the licence of the game's server. */
  getEULA(instancePath: string): Promise<boolean>
  setEULA(instancePath: string, value: boolean): Promise<void>

  /** Whether the instance shares its game options with others. */
  isGameOptionsLinked(instancePath: string): Promise<boolean>
  linkGameOptions(instancePath: string): Promise<void>
  unlinkGameOptions(instancePath: string): Promise<void>

  /** The options, kept current with their files. */
  watch(instancePath: string): Promise<SharedState<GameOptionsState>>
  showOptionsFileInFolder(instancePath: string): Promise<void>
  showShaderOptionsInFolder(instancePath: string): Promise<void>
}
