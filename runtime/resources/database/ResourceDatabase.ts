import type { Generated, GeneratedAlways, Kysely } from 'kysely'
import type { ResourceMetadata } from '#shared/resources/ResourceMetadata'

/** What a path held when it was last read. As long as the file is the same, it need not be read again. */
export interface ResourceSnapshot {
  /** Taken from the game data folder, with "/" on every system, so that it outlives a move of that folder. */
  domainedPath: string
  ino: number
  /** Milliseconds since 1970, with fractions. */
  mtime: number
  /** In bytes: a program that writes a large file at once gives it its last time at the start. Earlier versions did not note it. */
  size?: number | null
  /** The usual ending of such a content, such as "zip"; "directory" for a folder; empty when it is not known. */
  fileType: string
  /** Of a folder, it is made from the names and times of all that is in it. */
  sha1: string
}

/** Everything known of a content, whichever files have it. */
type ResourceRow = { sha1: string; sha256: Generated<string | null>; name: string } & {
  [Kind in keyof Required<ResourceMetadata>]: Generated<Required<ResourceMetadata>[Kind] | null>
}

export interface ResourceTables {
  resources: ResourceRow
  snapshots: ResourceSnapshot
  /** By what other systems know a content, and where it can be downloaded. */
  uris: { sha1: string; uri: string }
  /** Addresses of pictures, in the order in which they became known. */
  icons: { rowid: GeneratedAlways<number>; sha1: string; icon: string }
  tags: { sha1: string; tag: string }
}

export type ResourceDatabase = Kysely<ResourceTables>
