/** What lists and searches need to know of an installed version. An empty text means that the loader is absent. */
export interface VersionHeader {
  /** The name of the version's folder. */
  id: string
  path: string
  /** The ids of the versions it builds on: itself first, the game's own last. */
  inheritances: string[]
  minecraft: string
  neoForged: string
  forge: string
  fabric: string
  optifine: string
  quilt: string
  labyMod: string
  liteloader: string
}

/** An installed server. */
export interface ServerVersionHeader {
  id: string
  type?: 'vanilla' | 'neoforge' | 'forge' | 'fabric' | 'quilt'
  minecraft: string
  /** Of the mod loader; absent without one. */
  version?: string
}

export const EMPTY_VERSION: Readonly<VersionHeader> = Object.freeze({
  id: '',
  path: '',
  inheritances: [],
  minecraft: '',
  neoForged: '',
  forge: '',
  fabric: '',
  optifine: '',
  quilt: '',
  labyMod: '',
  liteloader: '',
})
