/** Content of `modrinth.index.json`, the manifest of a Modrinth modpack. */
export interface ModrinthModpackManifest {
  formatVersion: number
  game: 'minecraft'
  /** Version of the modpack. */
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
  /** Path of the file relative to the instance folder. */
  path: string
  hashes: { sha1: string; sha512: string; [algorithm: string]: string }
  env?: { client?: EnvironmentSupport; server?: EnvironmentSupport }
  downloads: string[]
  fileSize: number
}

/** Content of `manifest.json` in a CurseForge modpack. */
export interface CurseforgeModpackManifest {
  manifestType: string
  manifestVersion: number
  minecraft: {
    version: string
    /** Mod loaders with their versions, such as "forge-47.1.0". */
    modLoaders: { id: string; primary: boolean }[]
  }
  name: string
  version: string
  author: string
  files?: { projectID: number; fileID: number; required: boolean }[]
  /** Name of the folder whose files are copied into the instance. */
  overrides: string
}

export interface McbbsCurseforgeFile {
  type?: 'curse'
  force?: boolean
  projectID: number
  fileID: number
  hashes?: Record<string, string>
}

/** A file that is part of the modpack's archive. */
export interface McbbsAddonFile {
  type: 'addon'
  force: boolean
  path: string
  hash: string
}

/** Content of `mcbbs.packmeta`, the manifest of an MCBBS modpack. */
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
    /** Minimum memory of the game, in megabytes. */
    minMemory?: number
    launchArgument?: string[]
    javaArgument?: string[]
  }
  addons: { id: string; version: string }[]
}

/** The two files that describe a MultiMC modpack. */
export interface MMCModpackManifest {
  /** Content of `mmc-pack.json`. */
  json: { formatVersion: number; components: { uid: string; version: string }[] }
  /** Content of `instance.cfg`. */
  cfg: Record<string, string>
}
