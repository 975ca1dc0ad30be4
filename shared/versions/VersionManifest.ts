import type { ArtifactRecord, AssetIndexRecord, DownloadRecord, JavaVersion, LaunchArgument, LoggingRecord, VersionRule } from './ResolvedVersion.ts'

/** A library in a version's JSON file. */
export interface LibraryEntry {
  /** Maven coordinate: `group:artifact:version`, optionally with `:classifier` and `@extension`. */
  name: string
  rules?: VersionRule[]
  /** Classifier of the archive with native code, by the name of the platform. It may contain "${arch}". */
  natives?: Record<string, string>
  extract?: { exclude?: string[] }
  downloads?: { artifact?: Partial<ArtifactRecord>; classifiers?: Record<string, Partial<ArtifactRecord>> }
  /** URL of the Maven repository with the library, with a final "/". */
  url?: string
  /** SHA-1 of the library's file. Only Fabric and Quilt set `sha1` and `size` here. */
  sha1?: string
  size?: number
  checksums?: string[]
  serverreq?: boolean
  clientreq?: boolean
}

/** Content of `versions/<id>/<id>.json`, as the game and the mod loaders provide it. */
export interface VersionManifest {
  id: string
  /** Id of the version that this one extends. */
  inheritsFrom?: string
  arguments?: { game?: LaunchArgument[]; jvm?: LaunchArgument[] }
  /** Arguments of versions up to 1.12, separated by single spaces. */
  minecraftArguments?: string
  libraries?: LibraryEntry[]
  mainClass?: string
  assetIndex?: AssetIndexRecord
  assets?: string
  downloads?: Record<string, DownloadRecord>
  javaVersion?: JavaVersion
  logging?: LoggingRecord
  minimumLauncherVersion?: number
  releaseTime?: string
  time?: string
  type?: string
  /** Version of the game, if an installer added it. */
  clientVersion?: string
  _minecraftVersion?: string
  /** Versions that another launcher merged into the file: the game ("game") and its mod loaders. */
  patches?: { id: string; version?: string }[]
}
