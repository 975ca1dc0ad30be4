import type { ResourceMetadata } from '#shared/resources/ResourceMetadata'

/** Every kind of metadata. One that is missing here would not be stored, so the type check reports it. */
const KINDS: Record<keyof ResourceMetadata, true> = {
  neoforge: true,
  forge: true,
  fabric: true,
  liteloader: true,
  quilt: true,
  resourcepack: true,
  'curseforge-modpack': true,
  'mcbbs-modpack': true,
  'mmc-modpack': true,
  'modrinth-modpack': true,
  modpack: true,
  save: true,
  shaderpack: true,
  instance: true,
  github: true,
  gitlab: true,
  curseforge: true,
  modrinth: true,
}

/** Kinds of metadata that mods, packs and worlds can have. Each has its own column in the database. */
export const metadataKinds = Object.keys(KINDS) as (keyof ResourceMetadata)[]

/** Metadata of a mod, pack or world as stored in the database, with null for missing kinds. */
export type MetadataColumns = { [Kind in keyof ResourceMetadata]?: ResourceMetadata[Kind] | null }

/** Copies only the metadata of a mod, pack or world from a record with other fields. */
export function pickMetadata(record: MetadataColumns): ResourceMetadata {
  const metadata: Record<string, unknown> = {}
  for (const kind of metadataKinds) if (kind in record) metadata[kind] = record[kind]
  return metadata
}
