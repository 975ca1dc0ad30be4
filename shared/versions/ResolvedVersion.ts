/** Condition for an argument or a library. The last rule that matches decides. */
export interface VersionRule {
  /** "allow". Any other value excludes the argument or library. */
  action: string
  os?: { name?: string; version?: string; arch?: string }
  features?: Record<string, boolean>
}

/** An argument of the command line, or several that depend on rules. */
export type LaunchArgument = string | { rules?: VersionRule[]; value: string | string[] }

export interface DownloadRecord {
  sha1: string
  /** Size of the file, in bytes. -1 if unknown. */
  size: number
  url: string
}

export interface ArtifactRecord extends DownloadRecord {
  /** Path of the file relative to the libraries folder. */
  path: string
}

/** A Maven coordinate, with the path of its file relative to the libraries folder. */
export interface LibraryCoordinate {
  groupId: string
  artifactId: string
  version: string
  /** Classifier in the Maven coordinate. Empty if there is none. */
  classifier: string
  /** File extension of the library, without the dot. */
  type: string
  isSnapshot: boolean
  /** The whole Maven coordinate as text. */
  name: string
  path: string
}

/** A library for the current platform. */
export interface ResolvedLibrary extends LibraryCoordinate {
  download: ArtifactRecord
  /** Whether the library is an archive with native code, which is extracted before the game starts. */
  isNative: boolean
  checksums?: string[]
  serverreq?: boolean
  clientreq?: boolean
  /** Files in the archive with native code whose paths start with one of these texts are not extracted. */
  extractExclude?: string[]
}

/** The official Java runtime that a version requires. */
export interface JavaVersion {
  /** Name of the runtime in Mojang's list, such as "java-runtime-gamma". */
  component: string
  majorVersion: number
  /** Architecture of the version's native libraries, such as "x64", if the machine supports several. */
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

/** An installed version, merged with all versions from which it inherits. */
export interface ResolvedVersion {
  id: string
  /** Version of the game itself. */
  minecraftVersion: string
  /** Id of the version whose folder has the game's jar, if it is not the game's own version. */
  jarVersion?: string
  /** Ids of the inherited versions: first this version, last the game's own. */
  inheritances: string[]
  /** Folders of the versions in `inheritances`, in the same order. */
  pathChain: string[]
  arguments: { game: LaunchArgument[]; jvm: LaunchArgument[] }
  libraries: ResolvedLibrary[]
  mainClass: string
  assetIndex?: AssetIndexRecord
  /** Name of the asset index. Empty if no inherited version has one. */
  assets: string
  downloads: Record<string, DownloadRecord>
  javaVersion: JavaVersion
  logging?: LoggingRecord
  minimumLauncherVersion: number
  releaseTime: string
  time: string
  type: string
  /** Path of the game data folder. */
  minecraftDirectory: string
}

/** An installed dedicated server, as its JSON file describes it. */
export interface ResolvedServerVersion {
  id: string
  minecraftVersion: string
  mainClass: string
  /** Path of the executable server jar, relative to the libraries folder. */
  jar?: string
  libraries: ResolvedLibrary[]
  arguments: { jvm: string[]; game: string[] }
}
