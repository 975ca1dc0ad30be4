import type { ResourceMetadata } from '#shared/resources/ResourceMetadata'

/** Every kind of metadata. Each has a column of its own in the database. */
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

/** Metadata as the database has it: without a value where nothing is known. */
export type MetadataColumns = { [Kind in keyof ResourceMetadata]?: ResourceMetadata[Kind] | null }

/** Takes the metadata out of a record that may hold anything else. */
export function pickMetadata(record: MetadataColumns): ResourceMetadata {
  const metadata: Record<string, unknown> = {}
  for (const kind of metadataKinds) if (kind in record) metadata[kind] = record[kind]
  return metadata
}
