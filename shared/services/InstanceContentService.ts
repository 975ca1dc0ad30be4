import type { MarketRequest } from '../market/MarketRequest.ts'
import type { Resource } from '../resources/Resource.ts'
import type { ResourceState } from '../state/ResourceState.ts'
import type { SharedState } from '../state/StateClass.ts'

export interface InstanceFilesOptions {
  /** Path of the instance. */
  path: string
  /** Absolute paths of the files to install, delete or change. */
  files: string[]
}

/** Manages one content folder of each instance: mods, resource packs or shader packs. */
export interface InstanceContentServiceMethods {
  /** Returns the files and folders that the game could not read in this folder, as they are damaged or of another kind. */
  findUnreadable(files: string[]): Promise<string[]>
  /** Installs files into the folder, as links where possible, to save disk space. Returns the new paths. */
  install(options: InstanceFilesOptions): Promise<string[]>
  /** Deletes files of the folder. Fails with the names of files that could not be deleted. */
  uninstall(options: InstanceFilesOptions): Promise<void>
  watch(instancePath: string): Promise<SharedState<ResourceState>>
  /**
   * Installs files from a market, and returns their paths in the order of the request. Fails if another task uses a file in
   * `replaced`, as it could not be deleted.
   */
  installFromMarket(options: MarketRequest & { instancePath: string; replaced?: string[] }): Promise<string[]>
  showDirectory(instancePath: string): Promise<void>
}

export interface InstanceModsServiceMethods extends InstanceContentServiceMethods {
  /** Searches the markets for mods without a known project there, if the folder is watched. Returns the names of markets that did not answer. */
  refreshMetadata(instancePath: string): Promise<string[]>
  /** Enables mods by removing ".disabled" from their file names. Fails with the names of mods that could not be renamed. */
  enable(options: InstanceFilesOptions): Promise<void>
  /** Disables mods by adding ".disabled" to their file names, so that the game ignores them. Fails like `enable`. */
  disable(options: InstanceFilesOptions): Promise<void>
  /** Replaces all mods of the instance's own server by these files. */
  installToServerInstance(options: InstanceFilesOptions): Promise<void>
  getServerInstanceMods(instancePath: string): Promise<{ fileName: string; ino: number }[]>
  /** Returns the number of mods, from which the game's memory is computed, or 0 if the folder cannot be read: the game starts anyway. */
  countMods(instancePath: string): Promise<number>
  /** Returns the mods of all instances whose name or path contains the keyword. */
  searchInstalled(keyword: string): Promise<Resource[]>
}
