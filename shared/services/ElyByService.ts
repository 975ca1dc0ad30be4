/** The library for accounts that players of Ely.by need to see skins. */
export interface ElyByServiceMethods {
  /** Fetches the library for a version of the game when it is not there yet. */
  installAuthlib(minecraft: string): Promise<unknown>
}
