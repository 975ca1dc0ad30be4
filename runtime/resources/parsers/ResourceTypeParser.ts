import type { ResourceDomain } from '#shared/resources/Resource'
import type { ResourceMetadata } from '#shared/resources/ResourceMetadata'
import type { FileSystem } from '../../formats/fileSystem/FileSystem.ts'

export interface ResourceParseRequest {
  /** Absolute path of a file or folder. */
  path: string
  /** Result of `hashAndFileType`. */
  fileType: string
  /** Kind of the folder that contains the file. */
  domain: ResourceDomain | 'unclassified'
}

export interface ResourceParseResult {
  /** Name from the metadata, or else the file's name. */
  name: string
  metadata: ResourceMetadata
  /** URIs that identify the content, such as "forge:jei:4.16". */
  uris: string[]
  /** Images, as they are in the file. */
  icons: Uint8Array[]
}

export interface ResourceTypeParser<Kind extends keyof ResourceMetadata = keyof ResourceMetadata> {
  readonly type: Kind
  readonly domain: ResourceDomain
  /** File extension with its dot. */
  readonly ext: string
  /**
   * Rejects if the file is not of this kind.
   * @param found metadata that earlier parsers have found in the same file
   */
  parseMetadata(files: FileSystem, fileName: string, found: ResourceMetadata): Promise<NonNullable<ResourceMetadata[Kind]>>
  parseIcon(metadata: NonNullable<ResourceMetadata[Kind]>, files: FileSystem): Promise<Uint8Array | undefined>
  /** Name to show; empty if there is none. */
  getSuggestedName(metadata: NonNullable<ResourceMetadata[Kind]>): string
  getUri(metadata: NonNullable<ResourceMetadata[Kind]>): string[]
}
