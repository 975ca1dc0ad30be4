/** When an argument or a library counts. The last rule that applies decides. */
export interface VersionRule {
  /** Anything but "allow" forbids. */
  action: string
  os?: { name?: string; version?: string; arch?: string }
  features?: Record<string, boolean>
}

/** One argument of the command line, or several that depend on rules. */
export type LaunchArgument = string | { rules?: VersionRule[]; value: string | string[] }

export interface DownloadRecord {
  sha1: string
  /** In bytes; -1 when unknown. */
  size: number
  url: string
}

export interface ArtifactRecord extends DownloadRecord {
  /** Relative to the libraries folder. */
  path: string
}

/** A Maven coordinate and where its file lies below the libraries folder. */
export interface LibraryCoordinate {
  groupId: string
  artifactId: string
  version: string
  /** Empty for none. */
  classifier: string
  /** The file extension without its dot. */
  type: string
  isSnapshot: boolean
  /** The coordinate as text. */
  name: string
  path: string
}

/** One library as the platform at hand needs it. */
export interface ResolvedLibrary extends LibraryCoordinate {
  download: ArtifactRecord
  /** An archive of native code that is unpacked before the game starts. */
  isNative: boolean
  checksums?: string[]
  serverreq?: boolean
  clientreq?: boolean
  /** Beginnings of entry names that unpacking leaves out. */
  extractExclude?: string[]
}

/** The official Java runtime that a version asks for. */
export interface JavaVersion {
  /** Such as "java-runtime-gamma". */
  component: string
  majorVersion: number
  /** The processor of the version's native libraries, such as "x64", where the machine runs programs for several. */
  arch?: string
}

export interface AssetIndexRecord extends DownloadRecord {
  id: string
  totalSize: number
}

export interface LoggingRecord {
  client?: {
    argument: string
    file: DownloadRecord & { id: string }
    type: string
  }
}

/** An installed version merged with all versions that it builds on. */
export interface ResolvedVersion {
  id: string
  /** The version of the game itself. */
  minecraftVersion: string
  /** The version whose folder has the jar of the game, where that is not the game's own. */
  jarVersion?: string
  /** The ids of the chain: this version first, the game's own last. */
  inheritances: string[]
  /** The folders of the chain in the same order. */
  pathChain: string[]
  arguments: { game: LaunchArgument[]; jvm: LaunchArgument[] }
  libraries: ResolvedLibrary[]
  mainClass: string
  assetIndex?: AssetIndexRecord
  /** The name of the asset index; empty when no version of the chain has one. */
  assets: string
  downloads: Record<string, DownloadRecord>
  javaVersion: JavaVersion
  logging?: LoggingRecord
  minimumLauncherVersion: number
  releaseTime: string
  time: string
  type: string
  /** The game data folder. */
  minecraftDirectory: string
}

/** An installed dedicated server, as its profile describes it. */
export interface ResolvedServerVersion {
  id: string
  minecraftVersion: string
  mainClass: string
  /** The path of the executable server jar below the libraries folder. */
  jar?: string
  libraries: ResolvedLibrary[]
  arguments: { jvm: string[]; game: string[] }
}
