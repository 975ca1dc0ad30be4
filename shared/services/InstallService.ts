import type { LaunchSide } from '../launch/LaunchRequest.ts'
import type { InstallProfile } from '../versions/InstallProfile.ts'
import type { ResolvedLibrary } from '../versions/ResolvedVersion.ts'
import type { LibraryEntry } from '../versions/VersionManifest.ts'
import type { Asset } from './DiagnoseService.ts'

export interface MinecraftVersionEntry {
  id: string
  /** URL of the game version's JSON file. */
  url: string
  type?: string
  time?: string
  releaseTime?: string
}

export interface ForgeInstallOptions {
  mcversion: string
  version: string
  installer?: { path: string; sha1?: string }
  side?: LaunchSide
  /** Path of the Java executable that runs the installer. By default one of the known runtimes. */
  java?: string
}

export interface NeoForgedInstallOptions {
  minecraft: string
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
  /** Version of the Fabric loader. */
  loader: string
  yarn?: string
  side?: LaunchSide
}

export interface QuiltInstallOptions {
  minecraftVersion: string
  version: string
  side?: LaunchSide
}

export interface OptifineVersion {
  mcversion: string
  /** Edition and release of OptiFine, such as "HD_U". */
  type: string
  /** Patch level of OptiFine, such as "I6". */
  patch: string
}

export interface OptifineInstallOptions extends OptifineVersion {
  /** Id of the installed version on which OptiFine is installed. By default the plain game. */
  inheritFrom?: string
  java?: string
}

export interface LabyModManifest {
  labyModVersion: string
  commitReference: string
  sha1: string
  size: number
  minecraftVersions: { tag: string; customManifestUrl: string }[]
  /** SHA-1 of each jar with LabyMod's assets, by the jar's name. */
  assets: Record<string, string>
}

export interface LiteloaderVersion {
  mcversion: string
  version: string
  type: 'RELEASE' | 'SNAPSHOT'
  /** Time at which the version of LiteLoader was released, in seconds since 1970. */
  timestamp: string | number
  tweakClass: string
  libraries: LibraryEntry[]
}

/** Installs versions of the game with loaders, libraries and assets. Progress appears as tasks; cancelling a task makes its method fail. */
export interface InstallServiceMethods {
  /** Installs a version of the game with all libraries and assets. */
  installGame(version: MinecraftVersionEntry): Promise<void>
  /** Installs a version without libraries and assets. A failure appears only at the task. */
  installMinecraft(version: MinecraftVersionEntry, side?: LaunchSide): Promise<void>
  /** Downloads the game's jar of an installed version. A failure appears only at the task. */
  installMinecraftJar(version: string, side?: LaunchSide): Promise<void>
  /**
   * Downloads missing assets.
   * @param force whether to download existing files again
   */
  installAssets(assets: Asset[], version: string, force?: boolean): Promise<void>
  /**
   * Downloads the asset index and missing assets. A failure appears only at the task.
   * @param fallbackVersions versions whose asset index is used if this version has none
   */
  installAssetsForVersion(version: string, fallbackVersions?: MinecraftVersionEntry[]): Promise<void>
  /**
   * Downloads missing libraries. A failed download appears only at the task.
   * @param force whether to download existing files again
   */
  installLibraries(libraries: (LibraryEntry | ResolvedLibrary)[], version: string, force?: boolean): Promise<void>
  /** Downloads all missing libraries and assets of an installed version. */
  installDependencies(version: string, side?: LaunchSide): Promise<void>
  /** Repairs an installed version in place. */
  reinstall(version: string): Promise<void>

  /** Installs Forge and returns the id of the new version, like the next five methods. */
  installForge(options: ForgeInstallOptions): Promise<string>
  installNeoForged(options: NeoForgedInstallOptions): Promise<string>
  installFabric(options: FabricInstallOptions): Promise<string>
  installQuilt(options: QuiltInstallOptions): Promise<string>
  installOptifine(options: OptifineInstallOptions): Promise<string>
  installLabyModVersion(options: { manifest: LabyModManifest; minecraftVersion: string }): Promise<string>

  /** Finishes an interrupted installation of Forge or NeoForge. */
  installByProfile(options: InstallByProfileOptions): Promise<void>
  installLiteloader(version: LiteloaderVersion): Promise<void>
  installOptifineAsMod(options: OptifineVersion & { instancePath: string }): Promise<void>
}
