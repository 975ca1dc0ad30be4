import type { RuntimeVersions } from '../instances/Instance.ts'
import type { InstanceUpstream } from '../instances/InstanceUpstream.ts'
import type { MarketRequest } from '../market/MarketRequest.ts'
import type { ModrinthModpackFile } from '../modpacks/manifests.ts'
import type { ModpackState } from '../state/ModpackState.ts'
import type { ResourceState } from '../state/ResourceState.ts'
import type { SharedState } from '../state/StateClass.ts'

export interface ExportedModpackFile {
  /** Path of the file relative to the instance folder, with "/" as separator. */
  path: string
  /** Whether to include the file in the archive even if it could be downloaded. */
  override?: boolean
  /** Whether clients and servers need the file. */
  env?: ModrinthModpackFile['env']
}

export interface ExportModpackOptions {
  instancePath: string
  /** Path of the archive to write. */
  destinationPath: string
  files: ExportedModpackFile[]
  name?: string
  author?: string
  /** Version of the modpack. */
  version?: string
  /** Id of the installed game version that the modpack requires. */
  gameVersion?: string
  emitCurseforge?: boolean
  emitMcbbs?: boolean
  emitModrinth?: boolean
  /** Whether the Modrinth manifest may contain only download URLs that Modrinth allows. */
  strictModeInModrinth?: boolean
}

export interface ImportedModpack {
  instancePath: string
  /** Id of a suitable installed version. Absent if one has to be installed. */
  version?: string
  runtime: RuntimeVersions
}

export interface ModpackServiceMethods {
  /** Reads the settings and files that an instance of this modpack would have. The list of files may be added to the state later. */
  openModpack(path: string): Promise<SharedState<ModpackState>>
  /** Returns those of the files that are modpacks. Most have an ordinary archive's extension, so their content is checked. */
  findModpacks(paths: string[]): Promise<string[]>
  /** Returns those of the files that contain a game together with its version and libraries. The launcher exports such archives. */
  findWholeGames(paths: string[]): Promise<string[]>
  /** Creates an instance from a modpack file. Its files are installed afterwards, as a task. */
  importModpack(path: string, iconUrl?: string, upstream?: InstanceUpstream): Promise<ImportedModpack>
  /**
   * Gets a modpack's list of files from its market, if the list is not known. Needed for games from other launchers, whose data
   * does not tell which files belong to the modpack.
   */
  learnFiles(upstream: InstanceUpstream): Promise<void>
  exportModpack(options: ExportModpackOptions): Promise<void>
  /** Downloads modpack files, and returns their paths. */
  installModapckFromMarket(request: MarketRequest): Promise<string[]>
  watchModpackFolder(): Promise<SharedState<ResourceState>>
  removeModpack(path: string): Promise<void>
  showModpacksFolder(): Promise<void>
}
