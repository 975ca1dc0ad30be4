import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { ModpackInstanceConfig } from '#shared/modpacks/instanceConfigs'
import type { ResourceMetadata } from '#shared/resources/ResourceMetadata'
import type { Entry, ZipFile } from '../files/zip.ts'

export type ArchiveEntries = ReadonlyMap<string, Entry>

/** Formats of modpacks. Their order in `plugins.ts` decides which one reads an archive with several manifests. */
export type ModpackType = 'mcbbs' | 'curseforge' | 'modrinth' | 'mmc'

export type ModpackIdentity = Pick<ResourceMetadata, 'curseforge' | 'modrinth'>

/** Reads modpacks of one format. */
export interface ModpackHandler<Manifest = any> {
  /** Reads the modpack's manifest; undefined if the archive does not have this format. */
  readManifest(zip: ZipFile, entries: ArchiveEntries): Promise<Manifest | undefined>
  resolveInstanceOptions(manifest: Manifest): ModpackInstanceConfig
  resolveModpackMarketMetadata?(path: string, sha1: string): Promise<ModpackIdentity | undefined>
  /** Returns the files that have to be downloaded, as the archive does not contain them. */
  resolveInstanceFiles(manifest: Manifest): Promise<InstanceFile[]>
  /** Path in the instance for a file of the archive. Undefined if the file is not installed. */
  resolveUnpackPath(manifest: Manifest, entry: string): string | undefined
}
