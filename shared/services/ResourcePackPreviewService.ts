/** The shape of a block or an item, as resource packs describe it. */
export interface BlockModel {
  /** The boxes that it is made of, in the game's own form. */
  elements?: object[]
  ambientocclusion: boolean
  display?: object
  overrides: object[]
  /** For each variable the path of a texture, or "#" and the name of another variable. */
  textures: Record<string, string>
  [name: string]: unknown
}

/** Which models a block uses in which state, in the game's own form. */
export interface BlockStates {
  /** The name of the file, such as "stone.json". */
  name: string
  [name: string]: unknown
}

/** Shows blocks as the resource packs of an instance draw them. The packs are closed when a game starts. */
export interface ResourcePackPreviewServiceMethods {
  /** @param packName as the game lists it: "vanilla", or "file/" and the name of a file */
  getResourcePackPath(instancePath: string, packName: string): Promise<string>
  /** Adds a pack on top of the others. */
  loadResourcePack(path: string): Promise<void>
  /** Uses exactly these packs, the lowest first. The game's own lies at the bottom when it is not named. */
  updateResourcePacks(instancePath: string, packNames: string[]): Promise<void>
  /** @returns the model and, by their paths, its textures as addresses that hold the pictures */
  loadModel(name: string): Promise<{ model: BlockModel; textures: Record<string, { url: string }> }>
  /** The blocks of a version of the game, whose own pack must be in use. */
  getBlockStates(gameVersion: string): Promise<BlockStates[]>
}
