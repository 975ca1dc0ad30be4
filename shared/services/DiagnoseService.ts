import type { LaunchSide } from '../launch/LaunchRequest.ts'
import type { InstallProcessor, InstallProfile } from '../versions/InstallProfile.ts'
import type { ResolvedLibrary, ResolvedVersion } from '../versions/ResolvedVersion.ts'

/** A file that is missing or damaged. */
export interface DiagnoseIssue {
  /** "corrupted": the file has another digest than expected, or is empty if no digest is known. */
  type: 'missing' | 'corrupted'
  role: 'asset' | 'library' | 'assetIndex' | 'minecraftJar' | 'processor'
  file: string
  /** Digest that the file should have. Empty if it is not known. */
  expectedChecksum: string
  /** Digest that the file has. Empty if it was not computed. */
  receivedChecksum: string
  /** Advice on how to repair the file. */
  hint: string
}

export interface Asset {
  /** Path of the file within the game's assets. */
  name: string
  hash: string
  size: number
}

export interface AssetIssue extends DiagnoseIssue {
  asset: Asset
}

export interface LibraryIssue extends DiagnoseIssue {
  library: ResolvedLibrary
}

/** A problem with the asset index or the game's jar. */
export interface VersionIssue extends DiagnoseIssue {
  version: string
}

export interface ProcessorIssue extends DiagnoseIssue {
  processor: InstallProcessor
}

export interface AssetsReport {
  /** Problem of the asset index. Without a valid index, the assets cannot be checked. */
  index?: VersionIssue
  assets: AssetIssue[]
}

export interface InstallProfileReport {
  minecraftLocation: { root: string }
  installProfile: InstallProfile
  issues: (LibraryIssue | ProcessorIssue)[]
}

/** Finds missing and damaged files of installed versions, without repairing them. */
export interface DiagnoseServiceMethods {
  diagnoseLibraries(version: ResolvedVersion): Promise<LibraryIssue[]>
  diagnoseAssetIndex(version: ResolvedVersion): Promise<VersionIssue | undefined>
  /**
   * Checks the assets of a version.
   * @param strict whether to compute the digest also of files with the right size
   */
  diagnoseAssets(version: ResolvedVersion, strict?: boolean): Promise<AssetsReport>
  diagnoseJar(version: ResolvedVersion, side?: LaunchSide): Promise<VersionIssue | undefined>
  /**
   * Checks whether the installer of Forge or NeoForge finished all its steps.
   * @param path folder with the game's versions and libraries; by default the game data folder
   */
  diagnoseProfile(versionId: string, side?: LaunchSide, path?: string): Promise<InstallProfileReport | undefined>
}
