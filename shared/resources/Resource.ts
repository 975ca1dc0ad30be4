import type { ResourceMetadata } from './ResourceMetadata.ts'

/** The kinds of folders that are watched, by their names. */
export type ResourceDomain = 'mods' | 'resourcepacks' | 'shaderpacks' | 'saves' | 'modpacks'

/** A file as the file system reports it. */
export interface ResourceFile {
  /** Absolute. */
  path: string
  fileName: string
  /** In bytes. */
  size: number
  /** Milliseconds since 1970, with fractions, like the other two times. */
  mtime: number
  ctime: number
  atime: number
  isDirectory: boolean
  ino: number
}

/** One file of a watched folder with everything known of its content. */
export interface Resource extends ResourceFile {
  version: 3
  name: string
  /** The SHA-1 of the content. */
  hash: string
  metadata: ResourceMetadata
  /** Addresses of images; the last one is the best. */
  icons?: string[]
}

/** News about a content, for every file that has it. */
export interface ResourceUpdate {
  /** The SHA-1 of the content. */
  hash: string
  metadata?: ResourceMetadata & { name?: string }
  icons?: string[]
}

export enum ResourceUpdateKind {
  /** A file that is new or was read again. */
  Upsert = 0,
  /** A file that is gone, by its path. */
  Remove = 1,
  /** News about contents. */
  Update = 2,
}

export type ResourceOperation =
  | [item: Resource, kind: ResourceUpdateKind.Upsert]
  | [path: string, kind: ResourceUpdateKind.Remove]
  | [updates: ResourceUpdate[], kind: ResourceUpdateKind.Update]

/** Adds news about its content to a resource. Nothing known is ever cleared this way. */
export function applyUpdateToResource(resource: Resource, update: ResourceUpdate): void {
  const { metadata, icons } = update
  if (metadata?.name) resource.name = metadata.name
  for (const [kind, value] of Object.entries(metadata ?? {})) {
    if (value) Object.assign(resource.metadata, { [kind]: value })
  }
  if (icons) resource.icons = icons
}
