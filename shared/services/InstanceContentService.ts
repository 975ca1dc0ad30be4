import type { MarketRequest } from '../market/MarketRequest.ts'
import type { Resource } from '../resources/Resource.ts'
import type { ResourceState } from '../state/ResourceState.ts'
import type { SharedState } from '../state/StateClass.ts'

/** Files of one of an instance's content folders. */
export interface InstanceFilesOptions {
  /** The path of the instance. */
  path: string
  /** Absolute paths. */
  files: string[]
}

/** Keeps one content folder of the instances: their mods, resource packs or shader packs. */
export interface InstanceContentServiceMethods {
  /** Those of the files and folders that the game could not read in this folder: they are damaged, or something else. */
  findUnreadable(files: string[]): Promise<string[]>
  /** Puts files into the folder without using their space twice. Answers with their new paths. */
  install(options: InstanceFilesOptions): Promise<string[]>
  /** Deletes files of the folder. Fails with the names of those that could not be deleted. */
  uninstall(options: InstanceFilesOptions): Promise<void>
  /** The files of the folder, kept current. */
  watch(instancePath: string): Promise<SharedState<ResourceState>>
  /**
   * Answers with the paths of the installed files, in the order of the request. Nothing is installed while those cannot be
   * deleted that are to make room afterwards (`replaced`).
   */
  installFromMarket(options: MarketRequest & { instancePath: string; replaced?: string[] }): Promise<string[]>
  /** Opens the folder in the system's file manager. */
  showDirectory(instancePath: string): Promise<void>
}

export interface InstanceModsServiceMethods extends InstanceContentServiceMethods {
  /** Asks each market for the mods that it is not known to have, and tells whether both have answered. Does so only while the folder is watched. */
  refreshMetadata(instancePath: string): Promise<boolean>
  /** Gives disabled mods their names back. Fails with the names of those that could not be renamed. */
  enable(options: InstanceFilesOptions): Promise<void>
  /** Renames mods, so that the game passes over them. Fails with the names of those that could not be renamed. */
  disable(options: InstanceFilesOptions): Promise<void>
  /** Replaces all mods of the instance's own server by these. */
  installToServerInstance(options: InstanceFilesOptions): Promise<void>
  getServerInstanceMods(instancePath: string): Promise<{ fileName: string; ino: number }[]>
  /** How many mods an instance has, for its memory. None when they cannot be read: the game starts all the same. */
  countMods(instancePath: string): Promise<number>
  /** The mods of all instances with this text in their names or paths. */
  searchInstalled(keyword: string): Promise<Resource[]>
}
