import type { ResourceDomain } from '#shared/resources/Resource'
import type { ResourceMetadata } from '#shared/resources/ResourceMetadata'
import type { FileSystem } from '../../formats/fileSystem/FileSystem.ts'

export interface ResourceParseRequest {
  /** Absolute; a file or a folder. */
  path: string
  /** As `hashAndFileType` gives it. */
  fileType: string
  /** The kind of folder that it lies in. */
  domain: ResourceDomain | 'unclassified'
}

export interface ResourceParseResult {
  /** The name that the content gives itself, or else the file's. */
  name: string
  metadata: ResourceMetadata
  /** By what other systems know the content. */
  uris: string[]
  /** Pictures, as they lie in the file. */
  icons: Uint8Array[]
}

/** Reads one kind of content. */
export interface ResourceTypeParser<Kind extends keyof ResourceMetadata = keyof ResourceMetadata> {
  readonly type: Kind
  readonly domain: ResourceDomain
  /** With its dot. */
  readonly ext: string
  /**
   * Fails when the file is not of this kind.
   * @param found what earlier readers have found in the same file
   */
  parseMetadata(files: FileSystem, fileName: string, found: ResourceMetadata): Promise<NonNullable<ResourceMetadata[Kind]>>
  parseIcon(metadata: NonNullable<ResourceMetadata[Kind]>, files: FileSystem): Promise<Uint8Array | undefined>
  /** A name to show; empty when there is none. */
  getSuggestedName(metadata: NonNullable<ResourceMetadata[Kind]>): string
  getUri(metadata: NonNullable<ResourceMetadata[Kind]>): string[]
}
