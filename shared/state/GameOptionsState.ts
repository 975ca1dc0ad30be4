/** Content of the game's `options.txt`. */
export interface GameOptions {
  /** Selected resource packs, the lowest first. */
  resourcePacks?: string[]
  anaglyph3d?: boolean
  ao?: number | boolean
  useVbo?: boolean
  enableVsync?: boolean
  difficulty?: number
  entityShadows?: boolean
  fboEnable?: boolean
  fullscreen?: boolean
  renderDistance?: number
  fancyGraphics?: boolean
  renderClouds?: boolean | string
  lang?: string
  [option: string]: unknown
}

/** The game options of one instance, limited to those that pages show. */
export class GameOptionsState {
  static readonly stateName = 'GameOptionsState'
  static readonly mutations = ['gameOptionsSet', 'shaderPackSet', 'eulaSet'] as const

  resourcePacks: string[] = []
  anaglyph3d: GameOptions['anaglyph3d'] = undefined
  ao: GameOptions['ao'] = undefined
  useVbo: GameOptions['useVbo'] = undefined
  enableVsync: GameOptions['enableVsync'] = undefined
  difficulty: GameOptions['difficulty'] = undefined
  entityShadows: GameOptions['entityShadows'] = undefined
  fboEnable: GameOptions['fboEnable'] = undefined
  fullscreen: GameOptions['fullscreen'] = undefined
  renderDistance: GameOptions['renderDistance'] = undefined
  fancyGraphics: GameOptions['fancyGraphics'] = undefined
  renderClouds: GameOptions['renderClouds'] = undefined
  lang = ''
  /** Shader pack in `optionsshaders.txt`. Empty: none. */
  shaderPack = ''
  /** Whether the user accepted the server's licence agreement. */
  eula = false

  gameOptionsSet(options: GameOptions) {
    Object.assign(this, getShownOptions(options))
  }

  shaderPackSet(shaderPack: string) {
    this.shaderPack = shaderPack
  }

  eulaSet(eula: boolean) {
    this.eula = eula
  }
}

// Names of the options that pages show. Taken from a new state: a registered one also has methods, which an options file must not overwrite.
const OPTION_NAMES = Object.keys(new GameOptionsState())

/** Selects the options that pages show. Some mods write thousands of others, which would slow down the windows. */
export const getShownOptions = (options: GameOptions): GameOptions =>
  Object.fromEntries(OPTION_NAMES.filter((name) => name in options).map((name) => [name, options[name]]))
