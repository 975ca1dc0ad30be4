import type { LocalVersions } from '../state/LocalVersions.ts'
import type { SharedState } from '../state/StateClass.ts'
import type { ResolvedServerVersion, ResolvedVersion } from '../versions/ResolvedVersion.ts'
import type { VersionHeader } from '../versions/VersionHeader.ts'

export interface VersionServiceMethods {
  /** Returns the installed versions of the game. The state follows changes of their folder. */
  getLocalVersions(): Promise<SharedState<LocalVersions>>
  getLocalVersion(id: string): Promise<VersionHeader | undefined>
  /**
   * Returns an installed version of the game, merged with all versions from which it inherits.
   * @param root folder with the versions; by default the game data folder
   */
  resolveLocalVersion(id: string, root?: string): Promise<ResolvedVersion>
  resolveServerVersion(id: string): Promise<ResolvedServerVersion>

  /** Reads the JSON file of one installed version again. */
  refreshVersion(id: string): Promise<void>
  refreshVersions(): Promise<void>
  refreshServerVersion(id: string): Promise<void>

  deleteVersion(id: string): Promise<void>
  showVersionsDirectory(): Promise<void>
  showVersionDirectory(id: string): Promise<void>
  /**
   * Copies versions, libraries and assets from another game folder.
   * @param path by default the folder of the official launcher
   */
  migrateMinecraftFile(path?: string): Promise<void>
}
