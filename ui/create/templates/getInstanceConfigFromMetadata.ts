/*
 * Turns the metadata of a resource file into the properties of an instance. The manifest is
 * converted by the function for its format, and the file's first icon and its upstream are added
 * to the result. A file without a manifest and one whose manifest cannot be converted both yield
 * undefined, so callers need only one check.
 */
import type { Instance } from '#shared/instances/Instance'
import { getModpackUpstream } from '#shared/modpacks/getModpackUpstream'
import {
  getInstanceConfigFromCurseforgeModpack,
  getInstanceConfigFromMcbbsModpack,
  getInstanceConfigFromMmcModpack,
  getInstanceConfigFromModrinthModpack,
  type ModpackInstanceConfig,
} from '#shared/modpacks/instanceConfigs'
import type { Resource } from '#shared/resources/Resource'
import type { ResourceMetadata } from '#shared/resources/ResourceMetadata'

/** Reads a modpack's manifest, in which any field may be missing. */
function tryRead(metadata: ResourceMetadata) {
  try {
    return readManifest(metadata)
  } catch (error) {
    // `void` turns the result into undefined, so one damaged file does not stop the caller's loop
    // over the others.
    return void console.warn('A modpack cannot be used as a template', error)
  }
}

/**
 * The first manifest found wins: a file with both a Modrinth and a CurseForge manifest is read as
 * a Modrinth modpack.
 */
function readManifest(metadata: ResourceMetadata): ModpackInstanceConfig | undefined {
  const { 'modrinth-modpack': modrinth, 'curseforge-modpack': curseforge, 'mcbbs-modpack': mcbbs, 'mmc-modpack': mmc } = metadata
  if (modrinth) return getInstanceConfigFromModrinthModpack(modrinth)
  if (curseforge) return getInstanceConfigFromCurseforgeModpack(curseforge)
  if (mcbbs) return getInstanceConfigFromMcbbsModpack(mcbbs)
  return mmc && getInstanceConfigFromMmcModpack(mmc)
}

/** Returns the properties of an instance for a downloaded modpack, or nothing if the file is not a modpack. */
export function getInstanceConfigFromMetadata({
  hash,
  icons,
  metadata,
}: Pick<Resource, 'hash' | 'icons' | 'metadata'>): (Partial<Instance> & ModpackInstanceConfig) | undefined {
  const config = tryRead(metadata)
  // `icon` and `upstream` come after the spread and so replace any that the config has.
  return config && { ...config, icon: icons?.[0], upstream: getModpackUpstream(metadata, hash) }
}
