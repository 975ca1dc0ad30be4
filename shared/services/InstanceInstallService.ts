import type { InstanceFile, ModpackEdit } from '../instances/InstanceFile.ts'
import type { InstanceUpstream } from '../instances/InstanceUpstream.ts'
import type { InstanceInstallStatus } from '../state/InstanceInstallStatus.ts'
import type { SharedState } from '../state/StateClass.ts'

export type InstallInstanceFilesOptions = {
  /** Path of the instance. */
  path: string
  files: InstanceFile[]
  /** Id by which pages find the task of the installation. */
  id?: string
} & InstallPurpose

/**
 * Purpose of an installation. A failed one can be resumed, except for files from a market. A cancelled one is discarded, except
 * for the first files of a new instance.
 */
type InstallPurpose =
  /** The first files of a new instance, and the modpack from which they come, if a market or FTB has it. */
  | { kind: 'new-game'; upstream?: InstanceUpstream }
  | {
      /** Another version of the modpack from which the instance was made. */
      kind: 'update'
      upstream: InstanceUpstream
      /** Paths of new files that the user does not take, and of present files that they keep. */
      untouched?: string[]
      /** Changes of the instance's settings, applied together with the files. */
      edit?: ModpackEdit
    }
  /** Files that the user chose in a market, and existing files that they replace. */
  | { kind: 'market'; oldFiles?: InstanceFile[] }
  /** Files that another player shares. Replaced files go into the backups. If the friend goes offline, the rest can follow later. */
  | {
      kind: 'friend'
      /** Paths of mods that the user does not take. Mods that the friend no longer has then stay, too. */
      untouched?: string[]
    }

/** The change that an installation makes to one file. "backup-…" first keeps a copy, as the user changed the file. */
export interface InstanceFileUpdate {
  file: InstanceFile
  operation: 'add' | 'remove' | 'keep' | 'backup-add' | 'backup-remove'
  /**
   * Whether the list that the user sees before an update shows the file without a tick. True for played worlds and the user's game
   * settings, for mods and packs that the user removed, and for other files of the user if the modpack's own have not changed.
   */
  isPlayersChoice?: boolean
  /** Number that all files of one mod share, such as its old and its new version. The user chooses them together. */
  mod?: number
}

/** Reasons why an installation cannot continue. */
export type InstanceInstallProblem =
  | { name: 'ChecksumNotMatchError'; file?: InstanceFile; expect: string; actual: string }
  /** An archive lacks the file that should be in it. */
  | { name: 'UnpackZipFileNotFoundError'; file: string }

/** Installs the files of an instance, such as those of a modpack. An interrupted installation can be resumed. */
export interface InstanceInstallServiceMethods {
  /** Returns the paths that the requested files have in the instance. They differ if files of other projects already have those names. */
  installInstanceFiles(options: InstallInstanceFilesOptions): Promise<string[]>
  previewInstanceFiles(options: InstallInstanceFilesOptions): Promise<InstanceFileUpdate[]>
  /**
   * Resumes an interrupted installation, if there is one. Returns problems that the user can solve.
   * @param overrides files to install in place of those with the same path
   */
  resumeInstanceInstall(path: string, overrides?: InstanceFile[]): Promise<InstanceInstallProblem[] | undefined>
  /** Discards an interrupted installation, except for the first files of an instance, which is incomplete without them. */
  giveUpInstall(path: string): Promise<void>
  watchInstanceInstall(path: string): Promise<SharedState<InstanceInstallStatus>>
  /** Whether an installation is incomplete. Until it is complete, starting the game could damage the player's worlds. */
  hasOpenInstall(path: string): Promise<boolean>
  /** Deletes the instance's list of files for which no download source worked. */
  dismissUnresolvedFiles(path: string): Promise<void>
}
