import type { ArtifactRecord, AssetIndexRecord, DownloadRecord, JavaVersion, LaunchArgument, LoggingRecord, VersionRule } from './ResolvedVersion.ts'

/** A library as version files name it. */
export interface LibraryEntry {
  /** group:artifact:version, then perhaps :classifier and @extension */
  name: string
  rules?: VersionRule[]
  /** The classifier of the archive with native files, by platform name. It may contain "${arch}". */
  natives?: Record<string, string>
  extract?: { exclude?: string[] }
  downloads?: { artifact?: Partial<ArtifactRecord>; classifiers?: Record<string, Partial<ArtifactRecord>> }
  /** The Maven repository that has the library, ending in "/". */
  url?: string
  /** What Fabric and Quilt tell of the file. */
  sha1?: string
  size?: number
  checksums?: string[]
  serverreq?: boolean
  clientreq?: boolean
}

/** The file versions/<id>/<id>.json, as the game's makers and the mod loaders write it. */
export interface VersionManifest {
  id: string
  /** The version that this one extends. */
  inheritsFrom?: string
  arguments?: { game?: LaunchArgument[]; jvm?: LaunchArgument[] }
  /** The arguments of versions up to 1.12, separated by single spaces. */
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
  /** The game's own version, when an installer has recorded it. */
  clientVersion?: string
  _minecraftVersion?: string
  /** What another launcher has merged into the file: the game ("game") and its mod loaders. */
  patches?: { id: string; version?: string }[]
}
