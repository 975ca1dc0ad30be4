import type { Resource, ResourceFile } from '#shared/resources/Resource'
import type { ResourceSnapshot } from './database/ResourceDatabase.ts'
import { pickMetadata, type MetadataColumns } from './metadataKinds.ts'

/** Metadata of a mod, pack or world, as stored in the resource index. */
export type StoredMetadata = MetadataColumns & { name?: string; icons?: string[] }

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
