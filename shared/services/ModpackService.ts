import type { RuntimeVersions } from '../instances/Instance.ts'
import type { InstanceUpstream } from '../instances/InstanceUpstream.ts'
import type { MarketRequest } from '../market/MarketRequest.ts'
import type { ModrinthModpackFile } from '../modpacks/manifests.ts'
import type { ModpackState } from '../state/ModpackState.ts'
import type { ResourceState } from '../state/ResourceState.ts'
import type { SharedState } from '../state/StateClass.ts'

export interface ExportedModpackFile {
  /** Relative to the instance folder, with "/" between folders. */
  path: string
  /** Carry the file in the modpack, also when it could be downloaded. */
  override?: boolean
  /** Whether players and servers need the file. */
  env?: ModrinthModpackFile['env']
}

export interface ExportModpackOptions {
  instancePath: string
  /** The archive to write. */
  destinationPath: string
  files: ExportedModpackFile[]
  name?: string
  author?: string
  /** Of the modpack. */
  version?: string
  /** The id of the installed version that players of the modpack get. */
  gameVersion?: string
  emitCurseforge?: boolean
  emitMcbbs?: boolean
  emitModrinth?: boolean
  /** Let the Modrinth manifest name only hosts that Modrinth allows. */
  strictModeInModrinth?: boolean
}

export interface ImportedModpack {
  instancePath: string
  /** The id of an installed version that fits; nothing when one has to be installed. */
  version?: string
  runtime: RuntimeVersions
}

/** Reads and writes modpacks. */
export interface ModpackServiceMethods {
  /** What a modpack file would make of an instance. Its files may follow later. */
  openModpack(path: string): Promise<SharedState<ModpackState>>
  /** Those of the files that are modpacks. Many are archives like any other, and only what is in them tells. */
  findModpacks(paths: string[]): Promise<string[]>
  /** Those of the files that hold a game with all it needs to run elsewhere. The launcher exports such archives. */
  findWholeGames(paths: string[]): Promise<string[]>
  /** Makes an instance of a modpack file. Its files are installed afterwards, which shows as a task. */
  importModpack(path: string, iconUrl?: string, upstream?: InstanceUpstream): Promise<ImportedModpack>
  /**
   * Reads from its market which files a version of a modpack has, if that is not known. Of a game that another launcher has installed,
   * nothing else tells which files are the modpack's.
   */
  learnFiles(upstream: InstanceUpstream): Promise<void>
  exportModpack(options: ExportModpackOptions): Promise<void>
  /** Downloads modpack files. Answers with their paths. */
  installModapckFromMarket(request: MarketRequest): Promise<string[]>
  /** The modpack files that have been downloaded. */
  watchModpackFolder(): Promise<SharedState<ResourceState>>
  /** Deletes a downloaded modpack file. */
  removeModpack(path: string): Promise<void>
  showModpacksFolder(): Promise<void>
}
