import type { InstanceFile } from '../instances/InstanceFile.ts'
import type { LaunchRequest } from '../launch/LaunchRequest.ts'
import type { CreateInstanceOptions } from './InstanceService.ts'

/** "vanilla" is the game's own launcher, and every other that keeps its folders. */
export type OtherLauncher = 'mmc' | 'modrinth' | 'curseforge' | 'vanilla'

/** What all games of another launcher share. Empty where it has none, or where the user does not want it. */
export interface OtherLauncherFolders {
  assets: string
  libraries: string
  versions: string
  jre?: string
}

/** A game of another launcher. */
export interface OtherInstance {
  options: Partial<CreateInstanceOptions>
  /** Its folder there. */
  path: string
  /** Another folder with its worlds and mods. Games that have one together are listed by when they were played, the last one first. */
  gameDirectory?: string
  /** Folders in it that belong to other games. */
  otherFolders?: string[]
}

export interface OtherLauncherData {
  folder: OtherLauncherFolders
  instances: OtherInstance[]
  /** The names of games that have worlds or mods, but do not say any more what they are played with. */
  unreadable?: string[]
}

export interface ExportInstanceOptions {
  /** The path of the instance. */
  src: string
  /** The archive to write. */
  destinationPath: string
  /** The id of the installed version that goes along. */
  version: string
  includeAssets?: boolean
  includeLibraries?: boolean
  includeVersionJar?: boolean
  /** Paths in the instance; all of it when absent. */
  files?: string[]
}

interface SSHCredentials {
  password?: string
  /** The path of the file with the key. */
  privateKey?: string
  passphrase?: string
}

export type ServerOutput =
  | { type: 'folder'; path: string }
  /** `path` is the folder on the other machine. */
  | { type: 'ssh'; host: string; port: number; username: string; credentials: SSHCredentials; path: string }

export interface ExportServerOptions {
  output: ServerOutput
  /** How the server is to be started. */
  options: LaunchRequest
  /** By their paths in the instance's server folder. Mods come from the game itself, if it has them. */
  files: InstanceFile[]
}

/** A game that was not taken over, and why. */
interface FailedImport {
  name: string
  reason: unknown
}

export interface ImportOutcome {
  /** The paths of the new games. One has another name than before if there was a game of its name. */
  games: string[]
  failed: FailedImport[]
}

/** Takes games over from other launchers, and gives them away with all they need. */
export interface InstanceIOServiceMethods {
  /** Where the other launcher usually keeps its data. */
  getGameDefaultPath(type?: OtherLauncher | 'modrinth-instances'): Promise<string>
  parseLauncherData(path: string, type: OtherLauncher): Promise<OtherLauncherData>
  /** Copies games with their files. */
  importLauncherData(data: OtherLauncherData): Promise<ImportOutcome>
  /** The files of one game of another launcher, for an installation. */
  parseInstanceFiles(path: string, type: OtherLauncher): Promise<InstanceFile[]>
  /** Writes an instance with the game itself into an archive. */
  exportInstance(options: ExportInstanceOptions): Promise<void>
  /** Writes a server that runs by itself, into a folder or on another machine. */
  exportInstanceAsServer(options: ExportServerOptions): Promise<void>
}
