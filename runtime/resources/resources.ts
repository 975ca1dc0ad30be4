import type { Resource, ResourceFile } from '#shared/resources/Resource'
import type { ResourceSnapshot } from './database/ResourceDatabase.ts'
import { pickMetadata, type MetadataColumns } from './metadataKinds.ts'

/** What is known of a content, as it comes from the store. */
export type StoredMetadata = MetadataColumns & { name?: string; icons?: string[] }

/** The record that pages see. */
export function generateResourceV3(file: ResourceFile, snapshot: ResourceSnapshot, metadata: StoredMetadata): Resource {
  return {
    version: 3,
    ...file,
    name: metadata.name || file.fileName,
    hash: snapshot.sha1,
    metadata: pickMetadata(metadata),
    icons: metadata.icons,
  }
}
