import type { ShaderOptions } from '../instances/shaderOptions.ts'
import type { GameOptions, GameOptionsState } from '../state/GameOptionsState.ts'
import type { SharedState } from '../state/StateClass.ts'

export interface EditShaderOptions {
  instancePath: string
  /** File name of the shader pack. Empty to disable shaders. */
  shaderPack: string
}

export interface ReplacePacks {
  instancePath: string
  folder: 'resourcepacks' | 'shaderpacks'
  /** Paths of the packs to replace. */
  files: string[]
  /** Path of the new pack. */
  successor: string
}

/** Reads and writes the settings files of the game, its shader mods and its server in an instance. */
export interface InstanceOptionsServiceMethods {
  getGameOptions(instancePath: string): Promise<GameOptions>
  editGameSetting(options: GameOptions & { instancePath: string }): Promise<void>

  /** Returns the shader settings of OptiFine. */
  getShaderOptions(instancePath: string): Promise<ShaderOptions>
  editShaderOptions(options: EditShaderOptions): Promise<void>
  getIrisShaderOptions(instancePath: string): Promise<Partial<ShaderOptions>>
  editIrisShaderOptions(options: EditShaderOptions): Promise<void>
  getOculusShaderOptions(instancePath: string): Promise<Partial<ShaderOptions>>
  editOculusShaderOptions(options: EditShaderOptions): Promise<void>

  /** Replaces packs in the game's settings by another one, where they are in use. */
  replacePacks(options: ReplacePacks): Promise<void>

  getServerProperties(instancePath: string): Promise<Record<string, string>>
  setServerProperties(instancePath: string, properties: Record<string, unknown>): Promise<void>
  /** Whether the user accepted the server's licence agreement. */
  getEULA(instancePath: string): Promise<boolean>
  setEULA(instancePath: string, value: boolean): Promise<void>

  /** Whether the instance shares its game options with other instances. */
  isGameOptionsLinked(instancePath: string): Promise<boolean>
  linkGameOptions(instancePath: string): Promise<void>
  unlinkGameOptions(instancePath: string): Promise<void>

  watch(instancePath: string): Promise<SharedState<GameOptionsState>>
  showOptionsFileInFolder(instancePath: string): Promise<void>
  showShaderOptionsInFolder(instancePath: string): Promise<void>
}
