import type { LaunchSide } from '../launch/LaunchRequest.ts'
import type { InstallProcessor, InstallProfile } from '../versions/InstallProfile.ts'
import type { ResolvedLibrary, ResolvedVersion } from '../versions/ResolvedVersion.ts'

/** A file that is missing or damaged. */
export interface DiagnoseIssue {
  /** A file of which no digest is known counts as corrupted when it is empty. */
  type: 'missing' | 'corrupted'
  role: 'asset' | 'library' | 'assetIndex' | 'minecraftJar' | 'processor'
  file: string
  /** "" when it is not known. */
  expectedChecksum: string
  /** "" when it was not computed. */
  receivedChecksum: string
  /** What helps. */
  hint: string
}

export interface Asset {
  /** The path by which the game knows the file. */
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
  /** Without a sound index nothing is known about the assets. */
  index?: VersionIssue
  assets: AssetIssue[]
}

export interface InstallProfileReport {
  minecraftLocation: { root: string }
  installProfile: InstallProfile
  issues: (LibraryIssue | ProcessorIssue)[]
}

/** Finds the missing and damaged files of installed versions. It repairs nothing. */
export interface DiagnoseServiceMethods {
  diagnoseLibraries(version: ResolvedVersion): Promise<LibraryIssue[]>
  diagnoseAssetIndex(version: ResolvedVersion): Promise<VersionIssue | undefined>
  /** @param strict whether to read files whose size is right, too */
  diagnoseAssets(version: ResolvedVersion, strict?: boolean): Promise<AssetsReport>
  diagnoseJar(version: ResolvedVersion, side?: LaunchSide): Promise<VersionIssue | undefined>
  /**
   * Looks for what an installer of Forge or NeoForge has left undone.
   * @param path the game folder; the game data folder when left out
   */
  diagnoseProfile(versionId: string, side?: LaunchSide, path?: string): Promise<InstallProfileReport | undefined>
}
