import type { ResourceMetadata } from '#shared/resources/ResourceMetadata'

/** Kinds of metadata that mods, packs and worlds can have. Each has its own column in the database. */
export const metadataKinds = [
  'neoforge',
  'forge',
  'fabric',
  'liteloader',
  'quilt',
  'resourcepack',
  'curseforge-modpack',
  'mcbbs-modpack',
  'mmc-modpack',
  'modrinth-modpack',
  'modpack',
  'save',
  'shaderpack',
  'instance',
  'github',
  'gitlab',
  'curseforge',
  'modrinth',
] as const satisfies (keyof ResourceMetadata)[]

/** Metadata of a mod, pack or world as stored in the database, with null for missing kinds. */
export type MetadataColumns = { [Kind in keyof ResourceMetadata]?: ResourceMetadata[Kind] | null }

/** Copies only the metadata of a mod, pack or world from a record with other fields. */
export function pickMetadata(record: MetadataColumns): ResourceMetadata {
  const metadata: Record<string, unknown> = {}
  for (const kind of metadataKinds) if (kind in record) metadata[kind] = record[kind]
  return metadata
}
