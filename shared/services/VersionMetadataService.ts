/** Remembers which versions of the game are the newest, since only pages fetch the list of versions. */
export interface VersionMetadataServiceMethods {
  /** The release that a new instance gets when it names no version. */
  getLatestMinecraftRelease(): Promise<string>
  /** Pages call this whenever they have fetched the list. */
  setLatestMinecraft(release: string, snapshot: string): Promise<void>
}
