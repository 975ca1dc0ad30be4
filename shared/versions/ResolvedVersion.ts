import type { ArgumentEntry, Artifact, AssetIndexRecord, DownloadRecord, JavaVersion, LoggingRecord } from './VersionManifest.ts'

/** A Maven coordinate and where its file lies. */
export interface LibraryInfo {
  /** Dotted, such as org.lwjgl. */
  groupId: string
  artifactId: string
  version: string
  /** "" when there is none. */
  classifier: string
  /** The file extension without the dot. */
  type: string
  isSnapshot: boolean
  /** The coordinate as one text. */
  name: string
  /** The Maven path, relative to the libraries folder and always with "/". */
  path: string
}

/** One library as it is needed on one platform. */
export interface ResolvedLibrary extends LibraryInfo {
  download: Artifact
  /** Whether the archive only holds native files, which are unpacked and stay out of the class path. */
  isNative: boolean
  checksums?: string[]
  serverreq?: boolean
  clientreq?: boolean
  /** The beginnings of entry names that are not unpacked. */
  extractExclude?: string[]
}

/** An installed version together with everything that it inherits, for one platform. */
export interface ResolvedVersion {
  id: string
  /** The version of the game itself, whatever loaders are on top of it. */
  minecraftVersion: string
  /** The ids of the chain, this version first and the game's own last. */
  inheritances: string[]
  /** The folders of the chain, in the same order. */
  pathChain: string[]
  arguments: { jvm: ArgumentEntry[]; game: ArgumentEntry[] }
  /** All others first, then the native ones. */
  libraries: ResolvedLibrary[]
  mainClass: string
  assetIndex?: AssetIndexRecord
  /** The name of the asset index, "" when no version of the chain names one. */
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

/** A dedicated server as its profile describes it. */
export interface ResolvedServerVersion {
  id: string
  minecraftVersion: string
  mainClass: string
  /** The path of the executable server jar below the libraries folder. */
  jar?: string
  libraries: ResolvedLibrary[]
  arguments: { jvm: string[]; game: string[] }
}
