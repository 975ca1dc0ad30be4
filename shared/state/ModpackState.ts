import type { Instance } from '../instances/Instance.ts'
import type { InstanceFile } from '../instances/InstanceFile.ts'

export class ModpackState {
  static readonly stateName = 'ModpackState'
  static readonly mutations = ['modpackFiles', 'modpackError'] as const

  modpackPath = ''
  /** Settings for an instance of this modpack. */
  config: Partial<Instance> | undefined = undefined
  files: InstanceFile[] = []
  /** Whether the list of the modpack's files is complete. */
  ready = false
  /** Reason why the modpack's files could not be read. */
  error: unknown = undefined

  modpackFiles(files: InstanceFile[]) {
    this.ready = true
    this.files = files
  }

  modpackError(error: unknown) {
    this.ready = false
    this.error = error
  }
}
