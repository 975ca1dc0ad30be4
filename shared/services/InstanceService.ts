import type { Instance, InstanceData, RuntimeVersions } from '../instances/Instance.ts'
import type { DirectoryProblem } from '../setup/gameDataFolder.ts'
import type { InstanceState } from '../state/InstanceState.ts'
import type { SharedState } from '../state/StateClass.ts'

export type CreateInstanceOptions = Partial<Omit<Instance, 'name' | 'runtime'>> & {
  name: string
  runtime?: Partial<RuntimeVersions>
}

/** Changes of an instance. Omitted fields stay unchanged. */
export type EditInstanceOptions = Partial<Omit<InstanceData, 'runtime'>> & {
  instancePath: string
  runtime?: Partial<RuntimeVersions>
}

/** Manages the list of instances. The id of an instance is the absolute path of its folder. */
export interface InstanceServiceMethods {
  /** Returns the instances, after all of them have been read. */
  getSharedInstancesState(): Promise<SharedState<InstanceState>>
  /** Creates an instance and returns its path. */
  createInstance(options: CreateInstanceOptions): Promise<string>
  /**
   * Copies an instance. Returns the path of the copy, or "" if the instance does not exist. If some files cannot be copied, the
   * copy exists without them, and the method fails with their names.
   */
  duplicateInstance(path: string): Promise<string>
  /** Deletes an instance. Its folder is deleted only if the launcher created it. If that fails, the instance stays in the list. */
  deleteInstance(path: string): Promise<void>
  editInstance(options: EditInstanceOptions): Promise<void>
  /** Copies an image for use as an icon, and returns the URL of the copy. Fails with a `NoImageError` if the file is no image. */
  addIcon(file: string): Promise<string>
  /** Returns the path of the instance with this id. Creates the instance if it does not exist. */
  acquireInstanceById(id: string): Promise<string>
  /** Adds an existing folder to the list of instances. Returns the reason if that is not possible. */
  validateInstancePath(path: string): Promise<DirectoryProblem | undefined>
}
