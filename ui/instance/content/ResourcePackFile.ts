import { getPackVersionRange } from '#shared/resources/packFormats'
import type { Resource } from '#shared/resources/Resource'
import type { ProjectFile } from './ProjectFile.ts'

/** A resource pack of an instance: a file or folder of its own, or what its game options name without having it. */
export interface ResourcePackFile extends ProjectFile {
  /** How the game options name it: "file/" and the file's name. */
  id: string
  name: string
  size: number
  /** The SHA-1 of the content. */
  hash: string
  pack_format: number
  /** A text, or the game's own form of formatted text. */
  description: string | object
  /** The game versions that it suits, as a version range. */
  acceptingRange: string
  /** An address, or empty. */
  icon: string
}

/** @param enabled how the game options name the packs that are on. Old versions of the game leave out "file/" */
export function getResourcePackFileFromResource(resource: Resource, enabled: ReadonlySet<string>): ResourcePackFile {
  const { path, fileName, name, hash, size, mtime, metadata, icons } = resource
  const pack = metadata.resourcepack
  const id = `file/${fileName}`
  return {
    path,
    id,
    name,
    hash,
    size,
    mtime,
    version: '',
    enabled: enabled.has(id) || enabled.has(fileName),
    pack_format: pack?.pack_format ?? [pack?.min_format].flat()[0] ?? 0,
    description: isDescription(pack?.description) ? pack.description : '',
    acceptingRange: getPackVersionRange(pack),
    icon: icons?.at(-1) ?? '',
    modrinth: metadata.modrinth,
    curseforge: metadata.curseforge,
  }
}

const isDescription = (value: unknown): value is string | object => typeof value === 'string' || (typeof value === 'object' && !!value)
