import type { CurseforgeRequest } from '../market/MarketRequest.ts'
import type { MarketType } from '../market/MarketType.ts'
import type { InstanceSaveHeader, InstanceSaveMetadata } from '../saves/Save.ts'
import type { Saves } from '../state/Saves.ts'
import type { SharedState } from '../state/StateClass.ts'

export interface CloneSaveOptions {
  srcInstancePath: string
  /** One instance or several; the source may be among them. */
  destInstancePath: string | string[]
  saveName: string
  newSaveName?: string
}

export interface ImportSaveOptions {
  instancePath: string
  /** A world's folder, or a zip archive with one or several worlds in it. */
  path: string
  /** The name for a world that comes alone. */
  saveName?: string
  /** Which file of the market this is. */
  curseforge?: { projectId: number; fileId: number }
}

export interface ExportSaveOptions {
  instancePath: string
  /** The name of the world's folder, or its absolute path. */
  saveName: string
  /** Whether to write an archive instead of a folder. It is, when this is left out. */
  zip?: boolean
  destination: string
}

/**
 * Keeps the worlds of the instances, and those in the folder that instances can share. A world is known by the name of
 * its folder.
 */
export interface InstanceSavesServiceMethods {
  getInstanceSaves(instancePath: string): Promise<InstanceSaveHeader[]>
  /** The names of the worlds that go with the instance when it is deleted, also those of its server. Shared ones stay. */
  listOwnWorlds(instancePath: string): Promise<string[]>
  getSharedSaves(): Promise<InstanceSaveMetadata[]>
  /** The worlds of an instance, kept current. Those that a running game writes are read after its end. */
  watch(instancePath: string): Promise<SharedState<Saves>>

  cloneSave(options: CloneSaveOptions): Promise<void>
  /** Answers with the path of the new world, or of the first of several. */
  importSave(options: ImportSaveOptions): Promise<string>
  exportSave(options: ExportSaveOptions): Promise<void>
  /** The names of the other instances that have this world too, given by its absolute path, and of those whose server runs it. */
  findSharers(options: { instancePath: string; path: string }): Promise<{ games: string[]; servers: string[] }>
  /** Deletes a world of an instance, or of the shared folder when no instance is given. */
  deleteSave(options: { saveName: string; instancePath?: string }): Promise<void>
  /** Answers with the path of the new world. Only CurseForge has worlds. */
  installFromMarket(options: { market: MarketType; instancePath: string; file: CurseforgeRequest | CurseforgeRequest[] }): Promise<string>

  /** Moves a world into the shared folder, where another may have its name. Answers with its path there, or nothing when it does not move. */
  shareSave(options: { instancePath: string; saveName: string }): Promise<string | undefined>
  /** Whether the instance uses the shared folder in place of its own. */
  isSaveLinked(instancePath: string): Promise<boolean>
  /** Moves all worlds of the instance into the shared folder, and uses that from then on. */
  linkSharedSave(instancePath: string): Promise<void>
  /** Gives the instance an empty folder of its own. */
  unlinkSharedSave(instancePath: string): Promise<void>

  /** Lets the instance's own server run this world, given by its name or absolute path. */
  linkSaveAsServerWorld(options: { instancePath: string; saveName: string }): Promise<void>
  /** The path of the world that the server runs, or nothing when it has none. */
  getLinkedSaveWorld(instancePath: string): Promise<string | undefined>
  /** Opens the instance's worlds in the system's file manager. */
  showDirectory(instancePath: string): Promise<void>
}
