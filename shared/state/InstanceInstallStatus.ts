import type { InstanceFile } from '../instances/InstanceFile.ts'

/** What is left to do of an instance's file installation. */
export class InstanceInstallStatus {
  static readonly stateName = 'InstanceInstallStatus'
  static readonly mutations = ['pendingFileCountSet', 'canGiveUpSet', 'unresolvedFilesSet'] as const

  /** The path of the instance. */
  instance = ''
  pendingFileCount = 0
  /** Whether the game is whole without some of them, as it was before. */
  canGiveUp = false
  /** The files that no source could supply. */
  unresolvedFiles: InstanceFile[] = []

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
