import type { ResourceDomain } from '#shared/resources/Resource'
import type { ResourceMetadata } from '#shared/resources/ResourceMetadata'
import type { FileSystem } from '../../formats/fileSystem/FileSystem.ts'

export interface ResourceParseRequest {
  /** Absolute path of the file or folder whose metadata is read. */
  path: string
  /** Usual extension for the file's content, from `hashAndFileType`. */
  fileType: string
  /** Kind of the folder that contains the file, such as "mods". */
  domain: ResourceDomain | 'unclassified'
}

export interface ResourceParseResult {
  /** Name of the mod, pack or world from its metadata, or else the file's name. */
  name: string
  metadata: ResourceMetadata
  /** URIs that identify the mod, pack or world, such as "forge:jei:4.16". */
  uris: string[]
  /** Icons, as they are in the file. */
  icons: Uint8Array[]
}

export interface ResourceTypeParser<Kind extends keyof ResourceMetadata = keyof ResourceMetadata> {
  readonly type: Kind
  readonly domain: ResourceDomain
  /** Extension of the files that this parser reads, with its dot. */
  readonly ext: string
  /**
   * Reads the metadata of a file. Rejects if it is not of the parser's kind.
   * @param found metadata that earlier parsers have found in the same file
   */
  parseMetadata(files: FileSystem, fileName: string, found: ResourceMetadata): Promise<NonNullable<ResourceMetadata[Kind]>>
  parseIcon(metadata: NonNullable<ResourceMetadata[Kind]>, files: FileSystem): Promise<Uint8Array | undefined>
  /** Returns the name that the user sees for the mod, pack or world; empty if there is none. */
  getSuggestedName(metadata: NonNullable<ResourceMetadata[Kind]>): string
  getUri(metadata: NonNullable<ResourceMetadata[Kind]>): string[]
}
