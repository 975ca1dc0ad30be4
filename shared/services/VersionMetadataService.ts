/** Stores the newest versions of the game. The main process does not download the list of versions itself. */
export interface VersionMetadataServiceMethods {
  /** Returns the newest release of the game, for new instances without a version. */
  getLatestMinecraftRelease(): Promise<string>
  /** Stores the newest versions. Called by pages whenever they have downloaded the list of versions. */
  setLatestMinecraft(release: string, snapshot: string): Promise<void>
}
