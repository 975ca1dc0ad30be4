import type { CurseforgeRequest } from '../market/MarketRequest.ts'
import type { MarketType } from '../market/MarketType.ts'
import type { InstanceSaveHeader, InstanceSaveMetadata } from '../saves/Save.ts'
import type { Saves } from '../state/Saves.ts'
import type { SharedState } from '../state/StateClass.ts'

export interface CloneSaveOptions {
  srcInstancePath: string
  /** Path of the instance, or of several, that get a copy of the world. The source may be among them. */
  destInstancePath: string | string[]
  saveName: string
  newSaveName?: string
}

export interface ImportSaveOptions {
  instancePath: string
  /** Path of a world's folder, or of a zip archive with one or more worlds. */
  path: string
  /** New name of the world. Ignored if the archive has several worlds. */
  saveName?: string
  /** The world's file on CurseForge. */
  curseforge?: { projectId: number; fileId: number }
}

export interface ExportSaveOptions {
  instancePath: string
  /** Name of the world's folder, or its absolute path. */
  saveName: string
  /** Whether to write a zip archive instead of a folder. Default: true. */
  zip?: boolean
  destination: string
}

/** Manages the worlds of the instances, and those in the folder that instances can share. The id of a world is its folder's name. */
export interface InstanceSavesServiceMethods {
  getInstanceSaves(instancePath: string): Promise<InstanceSaveHeader[]>
  /** Returns the names of the worlds that are deleted together with the instance, including those of its server. */
  listOwnWorlds(instancePath: string): Promise<string[]>
  getSharedSaves(): Promise<InstanceSaveMetadata[]>
  /** Returns the worlds of an instance, kept up to date. Those that a running game changes are read again after the game has ended. */
  watch(instancePath: string): Promise<SharedState<Saves>>

  cloneSave(options: CloneSaveOptions): Promise<void>
  /** Adds worlds to the instance. Returns the path of the new world, or of the first one if there are several. */
  importSave(options: ImportSaveOptions): Promise<string>
  exportSave(options: ExportSaveOptions): Promise<void>
  /** Returns the names of other instances that also use this world, and of those whose server runs it. */
  findSharers(options: { instancePath: string; path: string }): Promise<{ games: string[]; servers: string[] }>
  /** Deletes a world of an instance. Without an instance, deletes it from the shared folder. */
  deleteSave(options: { saveName: string; instancePath?: string }): Promise<void>
  /** Installs a world and returns its path. Only CurseForge offers worlds. */
  installFromMarket(options: { market: MarketType; instancePath: string; file: CurseforgeRequest | CurseforgeRequest[] }): Promise<string>

  /** Moves a world into the shared folder, renamed if necessary. Returns the new path, or undefined if the world was not moved. */
  shareSave(options: { instancePath: string; saveName: string }): Promise<string | undefined>
  /** Whether the instance uses the shared folder in place of its own. */
  isSaveLinked(instancePath: string): Promise<boolean>
  /** Moves all worlds of the instance into the shared folder, which the instance uses from then on. */
  linkSharedSave(instancePath: string): Promise<void>
  /** Gives the instance an empty folder for worlds of its own again. */
  unlinkSharedSave(instancePath: string): Promise<void>

  /** Makes the instance's server run this world, given by its name or absolute path. */
  linkSaveAsServerWorld(options: { instancePath: string; saveName: string }): Promise<void>
  /** Returns the path of the world that the server runs, if it is linked. */
  getLinkedSaveWorld(instancePath: string): Promise<string | undefined>
  showDirectory(instancePath: string): Promise<void>
}
