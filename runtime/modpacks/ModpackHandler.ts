import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { ModpackInstanceConfig } from '#shared/modpacks/instanceConfigs'
import type { ResourceMetadata } from '#shared/resources/ResourceMetadata'
import type { Entry, ZipFile } from '../files/zip.ts'

export type ArchiveEntries = ReadonlyMap<string, Entry>

/** The formats, in the order in which they are tried. */
export type ModpackType = 'mcbbs' | 'curseforge' | 'modrinth' | 'mmc'

/** The markets' own names for a modpack file. */
export type ModpackIdentity = Pick<ResourceMetadata, 'curseforge' | 'modrinth'>

/** Reads the modpacks of one format. */
export interface ModpackHandler<Manifest = any> {
  /** The manifest, or nothing when the archive is not in this format. */
  readManifest(zip: ZipFile, entries: ArchiveEntries): Promise<Manifest | undefined>
  resolveInstanceOptions(manifest: Manifest): ModpackInstanceConfig
  /** Asks the market whether it knows the modpack file. */
  resolveModpackMarketMetadata?(path: string, sha1: string): Promise<ModpackIdentity | undefined>
  /** The files that the archive does not hold. */
  resolveInstanceFiles(manifest: Manifest): Promise<InstanceFile[]>
  /** Where in the instance a file of the archive belongs; nothing for those that belong nowhere. */
  resolveUnpackPath(manifest: Manifest, entry: string): string | undefined
}
