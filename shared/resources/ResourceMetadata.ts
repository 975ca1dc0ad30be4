import type { Instance } from '../instances/Instance.ts'
import type { InstanceFile } from '../instances/InstanceFile.ts'
import type { CurseforgeModpackManifest, McbbsModpackManifest, MMCModpackManifest, ModrinthModpackManifest } from '../modpacks/manifests.ts'
import type { SaveSummary } from '../saves/Save.ts'
import type { FabricModMetadata, ForgeModMetadata, LiteloaderModMetadata, NeoForgeModMetadata, QuiltModMetadata } from './modMetadata.ts'

/** Format of a resource pack. Since 1.21.9, it also has a minor number; without one, all minor versions are meant. */
export type WrittenPackFormat = number | number[]

/** Content of a pack's `pack.mcmeta`. Which fields are present depends on the game versions for which the pack was made. */
export interface ResourcePackMetadata {
  pack_format: number
  supported_formats?: WrittenPackFormat | { min_inclusive: number; max_inclusive: number }
  min_format?: WrittenPackFormat
  max_format?: WrittenPackFormat
  /** Some packs have the number of their format here in place of `pack_format`. */
  format?: number
  /** Description of the pack: a plain text, or the game's JSON text format. */
  description: string | object
}

/** Metadata of a file's content, by the kind of content. */
export interface ResourceMetadata {
  neoforge?: NeoForgeModMetadata
  forge?: ForgeModMetadata
  /** Metadata of a Fabric mod. A list if the mod contains other mods: first the mod itself, then the others. */
  fabric?: FabricModMetadata | FabricModMetadata[]
  liteloader?: LiteloaderModMetadata
  quilt?: QuiltModMetadata
  resourcepack?: ResourcePackMetadata
  'curseforge-modpack'?: CurseforgeModpackManifest
  'mcbbs-modpack'?: McbbsModpackManifest
  'mmc-modpack'?: MMCModpackManifest
  'modrinth-modpack'?: ModrinthModpackManifest
  modpack?: object
  save?: SaveSummary & { root: string }
  shaderpack?: object
  /**
   * The instance that the launcher creates from a modpack file. `knowsDisabled` tells that the list contains disabled mods as such: earlier
   * versions listed those of CurseForge as enabled.
   */
  instance?: { instance: Partial<Instance>; files: InstanceFile[]; knowsDisabled?: boolean }
  github?: object
  gitlab?: object
  curseforge?: { projectId: number; fileId: number }
  modrinth?: { projectId: string; versionId: string }
}
