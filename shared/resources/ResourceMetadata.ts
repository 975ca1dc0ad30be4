import type { Instance } from '../instances/Instance.ts'
import type { InstanceFile } from '../instances/InstanceFile.ts'
import type { CurseforgeModpackManifest, McbbsModpackManifest, MMCModpackManifest, ModrinthModpackManifest } from '../modpacks/manifests.ts'
import type { SaveSummary } from '../saves/Save.ts'
import type { FabricModMetadata, ForgeModMetadata, LiteloaderModMetadata, NeoForgeModMetadata, QuiltModMetadata } from './modMetadata.ts'

/** The number of a pack format, and since 1.21.9 a second one. Without that, all of them are meant. */
export type WrittenPackFormat = number | number[]

/** What a pack says of itself. Newer versions of the game read more of it, and packs for them alone may leave out the rest. */
export interface ResourcePackMetadata {
  pack_format: number
  supported_formats?: WrittenPackFormat | { min_inclusive: number; max_inclusive: number }
  min_format?: WrittenPackFormat
  max_format?: WrittenPackFormat
  /** Some packs name their format here. */
  format?: number
  /** A text, or the game's own form of formatted text. */
  description: string | object
}

/** What is known of a file's content, by kind. */
export interface ResourceMetadata {
  neoforge?: NeoForgeModMetadata
  forge?: ForgeModMetadata
  /** A list when the mod carries others: the mod itself first. */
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
  /** What a modpack file makes of an instance. */
  instance?: { instance: Partial<Instance>; files: InstanceFile[] }
  github?: object
  gitlab?: object
  curseforge?: { projectId: number; fileId: number }
  modrinth?: { projectId: string; versionId: string }
}
