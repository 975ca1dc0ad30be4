import type { InstanceFile } from '../instances/InstanceFile.ts'

/** What is left to do of an instance's file installation. */
export class InstanceInstallStatus {
  static readonly stateName = 'InstanceInstallStatus'
  static readonly mutations = ['isInstallingSet', 'pendingFileCountSet', 'canGiveUpSet', 'unresolvedFilesSet'] as const

  /** The path of the instance. */
  instance = ''
  /** Whether an installation is under way, from the moment that it is asked for: its files are counted later. */
  isInstalling = false
  pendingFileCount = 0
  /** Whether the game is whole without some of them, as it was before. */
  canGiveUp = false
  /** The files that no source could supply. */
  unresolvedFiles: InstanceFile[] = []

  isInstallingSet(isInstalling: boolean) {
    this.isInstalling = isInstalling
  }

  pendingFileCountSet(count: number) {
    this.pendingFileCount = count
  }

  canGiveUpSet(can: boolean) {
    this.canGiveUp = can
  }

  unresolvedFilesSet(files: InstanceFile[]) {
    this.unresolvedFiles = files
  }
}
