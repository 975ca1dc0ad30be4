/** Summary of an installed version, for lists and searches. An empty text means that the version lacks the loader. */
export interface VersionHeader {
  /** Name of the version's folder, which is also its id. */
  id: string
  path: string
  /** Ids of the inherited versions: first this version, last the game's own. */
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

export interface ServerVersionHeader {
  id: string
  type?: 'vanilla' | 'neoforge' | 'forge' | 'fabric' | 'quilt'
  minecraft: string
  /** Version of the mod loader. Absent without a loader. */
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
