import type { InstanceFile } from '../instances/InstanceFile.ts'

export class InstanceInstallStatus {
  static readonly stateName = 'InstanceInstallStatus'
  static readonly mutations = ['isInstallingSet', 'pendingFileCountSet', 'canGiveUpSet', 'unresolvedFilesSet'] as const

  /** Path of the instance. */
  instance = ''
  /** Whether an installation is running. True as soon as it is requested; its files are counted later. */
  isInstalling = false
  pendingFileCount = 0
  /** Whether the user can discard the remaining files of the installation, as the instance works without them. */
  canGiveUp = false
  /** Files for which no download source worked. */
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
