import { getPackVersionRange } from '#shared/resources/packFormats'
import type { Resource } from '#shared/resources/Resource'
import type { ProjectFile } from './ProjectFile.ts'

/** A resource pack in the instance's folder, or one that only the game's options name. */
export interface ResourcePackFile extends ProjectFile {
  /** Name of the resource pack in the game's options: "file/" and the name of the file. */
  id: string
  name: string
  size: number
  /** SHA-1 of the pack's content. */
  hash: string
  pack_format: number
  /** Description of the pack: plain text, or the game's JSON for formatted text. */
  description: string | object
  /** Range of game versions that the resource pack supports. */
  acceptingRange: string
  /** URL of the pack's icon, or empty. */
  icon: string
}

/** @param enabled names of the enabled packs in the game's options. Old versions of the game leave out "file/" */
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
