import type { InstanceFile } from '../instances/InstanceFile.ts'
import type { LaunchRequest } from '../launch/LaunchRequest.ts'
import type { CreateInstanceOptions } from './InstanceService.ts'

/** Launchers from which instances can be imported. "vanilla" is the official one, and all others with the same folders. */
export type OtherLauncher = 'mmc' | 'modrinth' | 'curseforge' | 'vanilla'

/** Folders that all games of another launcher share. Empty if there is no such folder, or if the user does not want its content. */
export interface OtherLauncherFolders {
  assets: string
  libraries: string
  versions: string
  jre?: string
}

export interface OtherInstance {
  options: Partial<CreateInstanceOptions>
  /** Path of the instance's folder. */
  path: string
  /** Folder with the instance's worlds and mods, if it is not `path`. Several instances may share it; the one played last is listed first. */
  gameDirectory?: string
  /** Folders of other instances that are inside the folder with this instance's worlds and mods. */
  otherFolders?: string[]
}

export interface OtherLauncherData {
  folder: OtherLauncherFolders
  instances: OtherInstance[]
  /** Names of instances whose worlds or mods exist, but whose settings cannot be read. */
  unreadable?: string[]
}

export interface ExportInstanceOptions {
  /** Path of the instance to export. */
  src: string
  /** Path of the archive to write. */
  destinationPath: string
  /** Id of the installed game version to include in the archive. */
  version: string
  includeAssets?: boolean
  includeLibraries?: boolean
  includeVersionJar?: boolean
  /** Paths of the files to export, relative to the instance folder. */
  files: string[]
}

interface SSHCredentials {
  password?: string
  /** Path of the private key file for signing in to the SSH server. */
  privateKey?: string
  passphrase?: string
}

export type ServerOutput =
  | { type: 'folder'; path: string }
  /** A folder on another machine, to which the files are uploaded. */
  | { type: 'ssh'; host: string; port: number; username: string; credentials: SSHCredentials; path: string }

export interface ExportServerOptions {
  output: ServerOutput
  /** Launch settings of the server. */
  options: LaunchRequest
  /** Files to export, with paths relative to the instance's server folder. Mods are taken from the instance's client if it has them. */
  files: InstanceFile[]
}

interface FailedImport {
  name: string
  reason: unknown
}

export interface ImportOutcome {
  /** Paths of the new instances. An instance gets another name if its name was taken. */
  games: string[]
  failed: FailedImport[]
}

export interface InstanceIOServiceMethods {
  /** Returns the default data folder of another launcher. */
  getGameDefaultPath(type?: OtherLauncher | 'modrinth-instances'): Promise<string>
  parseLauncherData(path: string, type: OtherLauncher): Promise<OtherLauncherData>
  importLauncherData(data: OtherLauncherData): Promise<ImportOutcome>
  /** Lists the files of another launcher's instance, for an installation. */
  parseInstanceFiles(path: string, type: OtherLauncher): Promise<InstanceFile[]>
  /** Exports an instance with its game version into an archive. */
  exportInstance(options: ExportInstanceOptions): Promise<void>
  /**
   * Exports a server that runs without the launcher. Returns its folder, if that is on this machine: it may be a new one in the chosen
   * folder.
   */
  exportInstanceAsServer(options: ExportServerOptions): Promise<string | undefined>
}
