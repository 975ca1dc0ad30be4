import type { Instance, InstanceData, RuntimeVersions } from '../instances/Instance.ts'
import type { DirectoryProblem } from '../setup/gameDataFolder.ts'
import type { InstanceState } from '../state/InstanceState.ts'
import type { SharedState } from '../state/StateClass.ts'

export type CreateInstanceOptions = Partial<Omit<Instance, 'name' | 'runtime'>> & {
  name: string
  runtime?: Partial<RuntimeVersions>
}

/** What to change. A field that is left out stays. */
export type EditInstanceOptions = Partial<Omit<InstanceData, 'runtime'>> & {
  instancePath: string
  runtime?: Partial<RuntimeVersions>
}

/** Keeps the list of instances. An instance is known by the absolute path of its folder. */
export interface InstanceServiceMethods {
  /** The instances, once all have been read. */
  getSharedInstancesState(): Promise<SharedState<InstanceState>>
  /** Answers with the path of the new instance. */
  createInstance(options: CreateInstanceOptions): Promise<string>
  /**
   * Answers with the path of the copy, or with "" when there is no such instance. Fails with the names of files that
   * could not be copied; the copy is there without them.
   */
  duplicateInstance(path: string): Promise<string>
  /** Deletes the folder, too, if the launcher made it. An instance whose folder cannot be deleted stays. */
  deleteInstance(path: string): Promise<void>
  editInstance(options: EditInstanceOptions): Promise<void>
  /**
   * Takes in an image from the user's files, so that it can be the icon of an instance also when the file is gone. Answers
   * with its address; fails with a `NoImageError` when the file is none.
   */
  addIcon(file: string): Promise<string>
  /** The path of the instance with this id, which is made when there is none. */
  acquireInstanceById(id: string): Promise<string>
  /** Takes a folder from outside into the list. Answers with what is wrong with it, or nothing. */
  validateInstancePath(path: string): Promise<DirectoryProblem | undefined>
}
