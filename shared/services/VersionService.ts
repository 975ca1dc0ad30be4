import type { LocalVersions } from '../state/LocalVersions.ts'
import type { SharedState } from '../state/StateClass.ts'
import type { ResolvedServerVersion, ResolvedVersion } from '../versions/ResolvedVersion.ts'
import type { VersionHeader } from '../versions/VersionHeader.ts'

/** Knows the installed versions of the game and of its servers. */
export interface VersionServiceMethods {
  /** The installed versions, kept current with their folder. */
  getLocalVersions(): Promise<SharedState<LocalVersions>>
  getLocalVersion(id: string): Promise<VersionHeader | undefined>
  /**
   * A version together with everything that it inherits.
   * @param root the game folder; the game data folder when left out
   */
  resolveLocalVersion(id: string, root?: string): Promise<ResolvedVersion>
  resolveServerVersion(id: string): Promise<ResolvedServerVersion>

  /** Reads the file of one version again. */
  refreshVersion(id: string): Promise<void>
  refreshVersions(): Promise<void>
  refreshServerVersion(id: string): Promise<void>

  deleteVersion(id: string): Promise<void>
  showVersionsDirectory(): Promise<void>
  showVersionDirectory(id: string): Promise<void>
  /**
   * Copies the versions, libraries and assets of another game folder.
   * @param path the folder of the game's own launcher when left out
   */
  migrateMinecraftFile(path?: string): Promise<void>
}
