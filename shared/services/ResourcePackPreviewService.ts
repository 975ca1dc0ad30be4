/** Model of a block or item, in the game's JSON format. */
export interface BlockModel {
  /** The boxes of which the block or item consists. */
  elements?: object[]
  ambientocclusion: boolean
  display?: object
  overrides: object[]
  /** Path of each texture variable's image, or "#" and the name of another variable. */
  textures: Record<string, string>
  [name: string]: unknown
}

/** The models for each state of a block, in the game's JSON format. */
export interface BlockStates {
  /** Name of the file with the block's states, such as "stone.json". */
  name: string
  [name: string]: unknown
}

/** Reads block models and textures from an instance's resource packs. Closes the packs when a game starts. */
export interface ResourcePackPreviewServiceMethods {
  /**
   * Returns the path of a resource pack.
   * @param packName name in the game's options: "vanilla", or "file/" and the name of a file
   */
  getResourcePackPath(instancePath: string, packName: string): Promise<string>
  /** Adds a resource pack above the others. */
  loadResourcePack(path: string): Promise<void>
  /** Sets the resource packs in use, the lowest first. "vanilla" is added at the bottom if it is missing. */
  updateResourcePacks(instancePath: string, packNames: string[]): Promise<void>
  /**
   * Loads the model of a block or item.
   * @returns the model, and its textures by path, each as a data URL
   */
  loadModel(name: string): Promise<{ model: BlockModel; textures: Record<string, { url: string }> }>
  /** Returns the blocks of a game version. The version's own pack has to be in use. */
  getBlockStates(gameVersion: string): Promise<BlockStates[]>
}
