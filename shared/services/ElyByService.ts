/** Installs the authlib with which the game shows skins of Ely.by. */
export interface ElyByServiceMethods {
  /** Downloads the authlib of Ely.by for a game version, unless it is installed. */
  installAuthlib(minecraft: string): Promise<unknown>
}
