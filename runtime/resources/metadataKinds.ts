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

/** Takes the metadata out of a record that may hold anything else. */
export function pickMetadata(record: { [Kind in keyof ResourceMetadata]?: ResourceMetadata[Kind] | null }): ResourceMetadata {
  return Object.fromEntries(metadataKinds.filter((kind) => kind in record).map((kind) => [kind, record[kind]]))
}
