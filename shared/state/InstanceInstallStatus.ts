import type { InstanceFile } from '../instances/InstanceFile.ts'

/** What is left to do of an instance's file installation. */
export class InstanceInstallStatus {
  static readonly stateName = 'InstanceInstallStatus'
  static readonly mutations = ['pendingFileCountSet', 'unresolvedFilesSet'] as const

  /** The path of the instance. */
  instance = ''
  pendingFileCount = 0
  /** The files that no source could supply. */
  unresolvedFiles: InstanceFile[] = []

  pendingFileCountSet(count: number) {
    this.pendingFileCount = count
  }

  unresolvedFilesSet(files: InstanceFile[]) {
    this.unresolvedFiles = files
  }
}
