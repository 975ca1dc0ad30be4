/** One downloadable file of a version. */
export interface DownloadRecord {
  /** Lower-case hex, or "" when unknown. */
  sha1: string
  /** In bytes, or -1 when unknown. */
  size: number
  url: string
}

/** One downloadable file below the libraries folder. */
export interface Artifact extends DownloadRecord {
  /** The Maven path, relative to the libraries folder and always with "/". */
  path: string
}

/** Says on which systems, and with which features of a launch, something applies. */
export interface Rule {
  /** Everything but "allow" forbids. */
  action: string
  os?: {
    name?: string
    /** A regular expression that the system's release text must contain. */
    version?: string
    arch?: string
  }
  /** Whether each feature has to be on or off. */
  features?: Record<string, boolean>
}

/** One or more words of the command line, perhaps only for some systems or features. */
export type ArgumentEntry = string | { rules?: Rule[]; value: string | string[] }

export interface LibraryEntry {
  /** group:artifact:version, then perhaps :classifier and @extension */
  name: string
  rules?: Rule[]
  /** The classifier of the archive with native files, by platform name. It may contain "${arch}". */
  natives?: Record<string, string>
  extract?: { exclude?: string[] }
  downloads?: { artifact?: Partial<Artifact>; classifiers?: Record<string, Partial<Artifact>> }
  /** The Maven repository that has the library, ending in "/". */
  url?: string
  checksums?: string[]
  serverreq?: boolean
  clientreq?: boolean
}

export interface AssetIndexRecord extends DownloadRecord {
  id: string
  totalSize?: number
}

export interface JavaVersion {
  /** The name of the official runtime, such as "java-runtime-gamma". */
  component: string
  majorVersion: number
}

export interface LoggingRecord {
  client?: {
    /** The argument that names the configuration, with "${path}" in place of the file. */
    argument: string
    file: DownloadRecord & { id: string }
    type: string
  }
}

/** The file versions/<id>/<id>.json, as the game's makers and the mod loaders write it. */
export interface VersionManifest {
  id: string
  /** The version that this one extends. */
  inheritsFrom?: string
  arguments?: { game?: ArgumentEntry[]; jvm?: ArgumentEntry[] }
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
}
