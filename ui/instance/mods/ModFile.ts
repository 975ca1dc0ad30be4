import type { FabricModMetadata, ForgeModMetadata, NeoForgeModMetadata, QuiltModMetadata } from '#shared/resources/modMetadata'
import type { ProjectFile } from '../content/ProjectFile.ts'

/** A mod loader, by its name in the metadata of mods. */
export type ModLoaderName = 'forge' | 'fabric' | 'liteloader' | 'quilt' | 'neoforge'

export interface ModLinks {
  home?: string
  issues?: string
  update?: string
  sources?: string
  irc?: string
  email?: string
}

/** Another mod that a mod needs. Without `versionRange` and `semanticVersion`, any version fits. */
export interface ModDependency {
  modId: string
  /** Accepted versions in Maven's format, such as "[1.20,1.21)". */
  versionRange?: string
  /** Accepted versions, such as ">=0.14 <0.15", or a list of such texts of which one has to be met. */
  semanticVersion?: string | string[]
  optional?: boolean
  /** Whether it is the library for the mod's programming language. `modId` is the language's name: most libraries have the same id, but not all. */
  isLanguage?: boolean
  /** Whether the mod does not need the other mod, but is incompatible with it. */
  isUnwanted?: boolean
}

/** A file in the mods folder of an instance. It is created from a resource and never changed. */
export interface ModFile extends ProjectFile {
  fileName: string
  ino: number
  size: number
  /** SHA-1 of the mod's content. */
  hash: string
  modId: string
  name: string
  /** Version of the mod. "?" if the file does not contain it. */
  version: string
  /** Loaders for which the file has metadata. */
  modLoaders: ModLoaderName[]
  description: string
  authors: string[]
  links: ModLinks
  license?: { name: string; url?: string }
  /** Ids that the mod provides for other mods, with their versions. */
  provideRuntime: Record<string, string>
  /** URL of the mod's icon, or empty. */
  icon: string
  /** Other mods that the mod needs, by the loader for which it declares them. */
  dependencies: Partial<Record<ModLoaderName, ModDependency[]>>
  url: string
  tags: string[]

  forge?: ForgeModMetadata
  neoforge?: NeoForgeModMetadata
  quilt?: QuiltModMetadata
  /** Metadata for the Fabric loader. A list if the file contains other mods: the mod itself comes first. */
  fabric?: FabricModMetadata | FabricModMetadata[]
}
