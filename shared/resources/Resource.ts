import type { ResourceMetadata } from './ResourceMetadata.ts'

/** Names of the folders whose files the launcher watches and reads. */
export type ResourceDomain = 'mods' | 'resourcepacks' | 'shaderpacks' | 'saves' | 'modpacks'

export interface ResourceFile {
  /** Absolute path of the file or folder. */
  path: string
  fileName: string
  /** Size of the file, in bytes. */
  size: number
  /** Time of the last change, in ms since 1970, with fractions, like `ctime` and `atime`. */
  mtime: number
  ctime: number
  atime: number
  isDirectory: boolean
  ino: number
}

/** A file of a watched folder, with the metadata of its content. */
export interface Resource extends ResourceFile {
  version: 3
  name: string
  /** SHA-1 of the file's content. */
  hash: string
  metadata: ResourceMetadata
  /** URLs of the resource's icons, the best one last. */
  icons?: string[]
}

/** New metadata of a file's content, which applies to every file with that content. */
export interface ResourceUpdate {
  /** SHA-1 of the content to which the metadata belongs. */
  hash: string
  metadata?: ResourceMetadata & { name?: string }
  icons?: string[]
}

export enum ResourceUpdateKind {
  /** A file was added or read again. */
  Upsert = 0,
  /** A file was removed. The item is its path. */
  Remove = 1,
  /** The metadata of some files' contents changed. */
  Update = 2,
}

export type ResourceOperation =
  | [item: Resource, kind: ResourceUpdateKind.Upsert]
  | [path: string, kind: ResourceUpdateKind.Remove]
  | [updates: ResourceUpdate[], kind: ResourceUpdateKind.Update]

/** Adds new metadata to a resource. Missing fields in the update do not clear existing ones. */
export function applyUpdateToResource(resource: Resource, update: ResourceUpdate): void {
  const { metadata, icons } = update
  if (metadata?.name) resource.name = metadata.name
  for (const [kind, value] of Object.entries(metadata ?? {})) {
    if (value) Object.assign(resource.metadata, { [kind]: value })
  }
  if (icons) resource.icons = icons
}
