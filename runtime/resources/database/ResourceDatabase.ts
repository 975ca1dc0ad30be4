import type { Generated, GeneratedAlways, Kysely } from 'kysely'
import type { ResourceMetadata } from '#shared/resources/ResourceMetadata'

/** What was found when a mod, pack or world was read. Valid as long as the file is unchanged. */
export interface ResourceSnapshot {
  /** Path relative to the game data folder, with "/" on every system. It stays valid when that folder is moved. */
  domainedPath: string
  ino: number
  /** Modification time of the file in ms since 1970, with fractions. */
  mtime: number
  /** Size of the file in bytes. Detects one that was read before it was completely written. Older versions did not store it. */
  size?: number | null
  /** Usual extension for the file's content, such as "zip"; "directory" for a folder; empty if unknown. */
  fileType: string
  /** SHA-1 of the file. For a folder, that of the names and times of everything in it. */
  sha1: string
}

/** Metadata of a mod, pack or world, by the hash of its content. Several files can have the same content. */
type ResourceRow = { sha1: string; sha256: Generated<string | null>; name: string } & {
  [Kind in keyof Required<ResourceMetadata>]: Generated<Required<ResourceMetadata>[Kind] | null>
}

export interface ResourceTables {
  resources: ResourceRow
  snapshots: ResourceSnapshot
  /** URIs of mods, packs and worlds, such as a market's ids and download URLs. */
  uris: { sha1: string; uri: string }
  /** URLs of the icons of mods, packs and worlds, in the order in which they were added. */
  icons: { rowid: GeneratedAlways<number>; sha1: string; icon: string }
  tags: { sha1: string; tag: string }
}

export type ResourceDatabase = Kysely<ResourceTables>
