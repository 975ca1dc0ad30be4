import type { Instance } from '../instances/Instance.ts'
import type { InstanceFile } from '../instances/InstanceFile.ts'

/** One opened modpack file. */
export class ModpackState {
  static readonly stateName = 'ModpackState'
  static readonly mutations = ['modpackFiles', 'modpackError'] as const

  modpackPath = ''
  /** What the modpack makes of a new instance. */
  config: Partial<Instance> | undefined = undefined
  files: InstanceFile[] = []
  /** Whether `files` is complete. */
  ready = false
  /** Why the modpack's files could not be read. */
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
