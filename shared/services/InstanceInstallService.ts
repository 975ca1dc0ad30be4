import type { InstanceFile, ModpackEdit } from '../instances/InstanceFile.ts'
import type { InstanceUpstream } from '../instances/InstanceUpstream.ts'
import type { InstanceInstallStatus } from '../state/InstanceInstallStatus.ts'
import type { SharedState } from '../state/StateClass.ts'

export type InstallInstanceFilesOptions = {
  /** The path of the instance. */
  path: string
  files: InstanceFile[]
  /** Names the operation to those who look for its task. */
  id?: string
} & InstallPurpose

/**
 * What an installation is. One that fails keeps what it has fetched and can go on, except for files from a market. One that
 * the player cancels is forgotten, except for the first files of a game.
 */
type InstallPurpose =
  /** The files of a game that was just made, and the modpack that they come from, if a market or FTB knows it. */
  | { kind: 'new-game'; upstream?: InstanceUpstream }
  | {
      /** Another version of the modpack that the game came from. */
      kind: 'update'
      upstream: InstanceUpstream
      /** The paths that stay as they are, whatever the new version has there. */
      untouched?: string[]
      /** What else belongs to the new version. It takes effect together with the files. */
      edit?: ModpackEdit
    }
  /** Files that the player picked in a market, and the present ones whose place they take. Whoever wants them asks again. */
  | { kind: 'market'; oldFiles?: InstanceFile[] }
  /** Another player shares the files: what they replace is kept in the backups, and when the friend is gone, they can come later. */
  | {
      kind: 'friend'
      /** The paths of the mods that the friend has, too, and that the player does not want now. */
      untouched?: string[]
    }

/** What an installation does with one file. "backup-" keeps a copy of what the user has changed. */
export interface InstanceFileUpdate {
  file: InstanceFile
  operation: 'add' | 'remove' | 'keep' | 'backup-add' | 'backup-remove'
  /**
   * Nothing speaks for a change: the player has changed, replaced or removed the file, and the new version has it as the old
   * one had. Or it belongs to a world in which they have played, or holds what they have set up in the game.
   */
  isPlayersChoice?: boolean
}

/** Why an installation cannot go on. */
export type InstanceInstallProblem =
  | { name: 'ChecksumNotMatchError'; file?: InstanceFile; expect: string; actual: string }
  /** `file` is missing in an archive that should hold it. */
  | { name: 'UnpackZipFileNotFoundError'; file: string }

/** Installs the files that make up an instance, such as those of a modpack. An installation that was cut off can go on. */
export interface InstanceInstallServiceMethods {
  /** Answers with the paths of the files in the instance: those of a market get others where other projects have theirs. */
  installInstanceFiles(options: InstallInstanceFilesOptions): Promise<string[]>
  previewInstanceFiles(options: InstallInstanceFilesOptions): Promise<InstanceFileUpdate[]>
  /**
   * Goes on with what was cut off, if anything was. Answers with problems that the user can solve.
   * @param overrides take the place of the files with their paths
   */
  resumeInstanceInstall(path: string, overrides?: InstanceFile[]): Promise<InstanceInstallProblem[] | undefined>
  /** Forgets what is left to install, except for the first files of a game: without the others it is what it was before. */
  giveUpInstall(path: string): Promise<void>
  /** What is left to install. */
  watchInstanceInstall(path: string): Promise<SharedState<InstanceInstallStatus>>
  /** Whether anything is left to install. Until it is, nobody should start the game on the player's worlds. */
  hasOpenInstall(path: string): Promise<boolean>
  /** Forgets the files that no source could supply. */
  dismissUnresolvedFiles(path: string): Promise<void>
}
