/** `modrinth.index.json` */
export interface ModrinthModpackManifest {
  formatVersion: number
  game: 'minecraft'
  /** Of the modpack. */
  versionId: string
  name: string
  summary?: string
  files: ModrinthModpackFile[]
  dependencies: {
    minecraft: string
    forge?: string
    neoforge?: string
    'fabric-loader'?: string
    'quilt-loader'?: string
  }
}

type EnvironmentSupport = 'required' | 'optional' | 'unsupported'

export interface ModrinthModpackFile {
  /** Relative to the instance folder. */
  path: string
  hashes: { sha1: string; sha512: string; [algorithm: string]: string }
  env?: { client?: EnvironmentSupport; server?: EnvironmentSupport }
  downloads: string[]
  fileSize: number
}

/** `manifest.json` of a CurseForge modpack. */
export interface CurseforgeModpackManifest {
  manifestType: string
  manifestVersion: number
  minecraft: {
    version: string
    /** The loader and its version, such as "forge-47.1.0". */
    modLoaders: { id: string; primary: boolean }[]
  }
  name: string
  version: string
  author: string
  files?: { projectID: number; fileID: number; required: boolean }[]
  /** The folder of files that are copied as they are. */
  overrides: string
}

export interface McbbsCurseforgeFile {
  type?: 'curse'
  force?: boolean
  projectID: number
  fileID: number
  hashes?: Record<string, string>
}

/** A file that the modpack itself carries. */
export interface McbbsAddonFile {
  type: 'addon'
  force: boolean
  path: string
  hash: string
}

/** `mcbbs.packmeta` */
export interface McbbsModpackManifest {
  manifestType: string
  manifestVersion: number
  description: string
  url: string
  name: string
  version: string
  author: string
  files?: (McbbsCurseforgeFile | McbbsAddonFile)[]
  launchInfo?: {
    /** In megabytes. */
    minMemory?: number
    launchArgument?: string[]
    javaArgument?: string[]
  }
  addons: { id: string; version: string }[]
}

/** The two files that describe a MultiMC modpack. */
export interface MMCModpackManifest {
  /** `mmc-pack.json` */
  json: { formatVersion: number; components: { uid: string; version: string }[] }
  /** `instance.cfg` */
  cfg: Record<string, string>
}
