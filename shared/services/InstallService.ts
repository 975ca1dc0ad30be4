import type { LaunchSide } from '../launch/LaunchRequest.ts'
import type { InstallProfile } from '../versions/InstallProfile.ts'
import type { ResolvedLibrary } from '../versions/ResolvedVersion.ts'
import type { LibraryEntry } from '../versions/VersionManifest.ts'
import type { Asset } from './DiagnoseService.ts'

/** One entry of the game's version list. */
export interface MinecraftVersionEntry {
  id: string
  /** Where the version's file is. */
  url: string
  type?: string
  time?: string
  releaseTime?: string
}

export interface ForgeInstallOptions {
  mcversion: string
  /** The version of Forge. */
  version: string
  installer?: { path: string; sha1?: string }
  side?: LaunchSide
  /** The executable that runs the installer; one of the known runtimes when left out. */
  java?: string
}

export interface NeoForgedInstallOptions {
  minecraft: string
  /** The version of NeoForge. */
  version: string
  side?: LaunchSide
  java?: string
}

export interface InstallByProfileOptions {
  profile: InstallProfile
  version?: string
  side?: LaunchSide
  java?: string
}

export interface FabricInstallOptions {
  minecraft: string
  /** The version of the Fabric loader. */
  loader: string
  yarn?: string
  side?: LaunchSide
}

export interface QuiltInstallOptions {
  minecraftVersion: string
  /** The version of the Quilt loader. */
  version: string
  side?: LaunchSide
}

export interface OptifineVersion {
  mcversion: string
  /** Edition and release, such as "HD_U". */
  type: string
  /** Such as "I6". */
  patch: string
}

export interface OptifineInstallOptions extends OptifineVersion {
  /** The installed version to put it on; the plain game when left out. */
  inheritFrom?: string
  java?: string
}

export interface LabyModManifest {
  labyModVersion: string
  commitReference: string
  sha1: string
  size: number
  minecraftVersions: { tag: string; customManifestUrl: string }[]
  /** The digest of each asset jar. */
  assets: Record<string, string>
}

/** One entry of the LiteLoader version list. */
export interface LiteloaderVersion {
  mcversion: string
  /** The version of LiteLoader. */
  version: string
  type: 'RELEASE' | 'SNAPSHOT'
  /** In seconds since 1970. */
  timestamp: string | number
  tweakClass: string
  libraries: LibraryEntry[]
}

/** Installs everything that belongs into the game data folder. Progress shows as tasks; a cancelled one fails its call. */
export interface InstallServiceMethods {
  /** Installs a version of the game with all its libraries and assets. */
  installGame(version: MinecraftVersionEntry): Promise<void>
  /** The version alone. A failure shows at the task alone. */
  installMinecraft(version: MinecraftVersionEntry, side?: LaunchSide): Promise<void>
  /** Fetches the game's jar for an installed version. A failed download shows at the task alone. */
  installMinecraftJar(version: string, side?: LaunchSide): Promise<void>
  /** @param force whether to fetch files that are there, too */
  installAssets(assets: Asset[], version: string, force?: boolean): Promise<void>
  /**
   * Fetches the asset index and what is missing of the assets. A failure shows at the task alone.
   * @param fallbackVersions where to find an index when the version names none
   */
  installAssetsForVersion(version: string, fallbackVersions?: MinecraftVersionEntry[]): Promise<void>
  /**
   * A failed download shows at the task alone.
   * @param force whether to fetch files that are there, too
   */
  installLibraries(libraries: (LibraryEntry | ResolvedLibrary)[], version: string, force?: boolean): Promise<void>
  /** Fetches all libraries and assets that an installed version lacks. */
  installDependencies(version: string, side?: LaunchSide): Promise<void>
  /** Repairs an installed version in its place. */
  reinstall(version: string): Promise<void>

  /** These answer with the id of the new version. */
  installForge(options: ForgeInstallOptions): Promise<string>
  installNeoForged(options: NeoForgedInstallOptions): Promise<string>
  installFabric(options: FabricInstallOptions): Promise<string>
  installQuilt(options: QuiltInstallOptions): Promise<string>
  installOptifine(options: OptifineInstallOptions): Promise<string>
  installLabyModVersion(options: { manifest: LabyModManifest; minecraftVersion: string }): Promise<string>

  /** Ends what an installer of Forge or NeoForge has left undone. */
  installByProfile(options: InstallByProfileOptions): Promise<void>
  installLiteloader(version: LiteloaderVersion): Promise<void>
  /** Puts OptiFine among the mods of an instance. */
  installOptifineAsMod(options: OptifineVersion & { instancePath: string }): Promise<void>
}
