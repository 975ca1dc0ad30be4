/*
 * Brings modpack files and FTB manifests into one row shape, so that a list can treat both alike.
 * The `format` in `source` tells the two apart, next to the path or the manifest itself.
 */
import type { CachedFTBModpackVersion } from '#shared/market/ftb'
import type { Resource } from '#shared/resources/Resource'
import { getFileSize } from '../kit/getFileSize.ts'
import type { InstanceSource } from '../shell/dialogs/DialogParameters.ts'

export interface ModpackRow {
  id: string
  name: string
  version: string
  author: string
  /** Size of the modpack's file, in bytes. Undefined for a modpack that is no file. */
  size?: number
  sizeText: string
  icon?: string
  source: Exclude<InstanceSource, { format: 'peer' }>
}

export function describeFile({ path, fileName, size, icons, metadata }: Resource): ModpackRow {
  const icon = icons?.[0]
  const { 'curseforge-modpack': curseforge, 'mcbbs-modpack': mcbbs, 'modrinth-modpack': modrinth } = metadata
  // With `||` instead of `??`, an empty name or version also falls through to the next metadata,
  // and in the end to the file name or an empty text.
  return {
    id: path,
    name: curseforge?.name || mcbbs?.name || modrinth?.name || fileName,
    version: curseforge?.version || modrinth?.versionId || mcbbs?.version || '',
    author: curseforge?.author || mcbbs?.author || '',
    size,
    sizeText: getFileSize(size),
    icon,
    source: { format: 'modpack', path, icon },
  }
}

/**
 * The id joins both numbers, so that two versions of one modpack have different ids.
 */
export const describeFTBVersion = (manifest: CachedFTBModpackVersion): ModpackRow => ({
  id: `${manifest.parent}-${manifest.id}`,
  name: manifest.projectName,
  version: manifest.name,
  author: manifest.authors[0]?.name ?? '',
  sizeText: '',
  icon: manifest.iconUrl,
  source: { format: 'ftb', manifest },
})
