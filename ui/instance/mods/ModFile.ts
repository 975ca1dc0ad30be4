import type { FabricModMetadata, ForgeModMetadata, NeoForgeModMetadata, QuiltModMetadata } from '#shared/resources/modMetadata'
import type { ProjectFile } from '../content/ProjectFile.ts'

/** A mod loader, as mods name it. */
export type ModLoaderName = 'forge' | 'fabric' | 'liteloader' | 'quilt' | 'neoforge'

/** Addresses that a mod names. */
export interface ModLinks {
  home?: string
  issues?: string
  update?: string
  sources?: string
  irc?: string
  email?: string
}

/** What a mod needs beside it. With neither a range nor a requirement, any version will do. */
export interface ModDependency {
  modId: string
  /** A range of versions as Maven writes it, such as "[1.20,1.21)". */
  versionRange?: string
  /** A requirement such as ">=0.14 <0.15", or several of which one must hold. */
  semanticVersion?: string | string[]
  optional?: boolean
  /** The mod cannot run beside that one. */
  isUnwanted?: boolean
}

/** A file in the mods folder of an instance. It is made once of what the index knows, and never changed. */
export interface ModFile extends ProjectFile {
  fileName: string
  ino: number
  size: number
  /** The SHA-1 of the content. */
  hash: string
  modId: string
  name: string
  /** "?" when the mod does not tell. */
  version: string
  /** The loaders that the file has something to say to. */
  modLoaders: ModLoaderName[]
  description: string
  authors: string[]
  links: ModLinks
  license?: { name: string; url?: string }
  /** The ids that the mod answers to, each with its version. */
  provideRuntime: Record<string, string>
  /** An address, or empty. */
  icon: string
  /** By the loader for which the mod says so. */
  dependencies: Partial<Record<ModLoaderName, ModDependency[]>>
  url: string
  tags: string[]

  forge?: ForgeModMetadata
  neoforge?: NeoForgeModMetadata
  quilt?: QuiltModMetadata
  /** A list when the mod carries others: the mod itself first. */
  fabric?: FabricModMetadata | FabricModMetadata[]
}
