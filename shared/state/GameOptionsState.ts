/** What the game writes to `options.txt`. */
export interface GameOptions {
  /** The selected resource packs, the lowest first. */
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

/** The options of one instance that pages show. */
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
  /** From `optionsshaders.txt`; empty for none. */
  shaderPack = ''
  /** Whether the instance's server may run under the game's licence. */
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

// Listed, because a registered state has further members that an options file must not reach.
const OPTION_NAMES = Object.keys(new GameOptionsState())

/** What pages show of a game's options. Some mods write thousands of others, which would hold up the windows on their way to them. */
export const getShownOptions = (options: GameOptions): GameOptions =>
  Object.fromEntries(OPTION_NAMES.filter((name) => name in options).map((name) => [name, options[name]]))
