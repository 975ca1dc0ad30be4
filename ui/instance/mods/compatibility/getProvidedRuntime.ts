import type { RuntimeVersions } from '#shared/instances/Instance'
import { filterForgeVersion } from '#shared/versions/loaderVersions'
import { parseVersion } from '#shared/versions/mavenVersion'
import { compareDottedVersion } from '#shared/versions/versionOrder'
import type { ModFile, ModLoaderName } from '../ModFile.ts'
import { UNKNOWN_VERSION } from './checkDependencies.ts'
import { createDictionary } from './createDictionary.ts'

/**
 * Returns the versions of everything that the mods of an instance can require, by id.
 * @param javaVersion version of the instance's Java, if it is known
 */
export function getProvidedRuntime(runtime: RuntimeVersions, javaVersion: string | undefined, enabledMods: ModFile[]): Record<string, string> {
  const provided = Object.assign(createDictionary<string>(), runtime, {
    // Java 8 reports its version as "1.8.0".
    java: javaVersion?.replace(/^1\./, '') || UNKNOWN_VERSION,
    neoforge: runtime.neoForged ?? '',
    fabricloader: runtime.fabricLoader ?? '',
  })
  // NeoForge for 1.20.1 still has the id and the version numbers of Forge.
  const neoForged = filterForgeVersion(runtime.neoForged)
  if (neoForged && runtime.minecraft === '1.20.1') provided.forge = neoForged
  if (runtime.forge) provided.FML = getFmlVersion(runtime.minecraft)
  if (runtime.quiltLoader) {
    provided.quilt_loader = runtime.quiltLoader
    // Quilt also loads Fabric's mods, but does not tell which version of Fabric's loader it replaces.
    provided.fabricloader ||= UNKNOWN_VERSION
  }
  for (const [id, version] of getNewestVersions(enabledMods)) provided[id] = version || UNKNOWN_VERSION
  // Since version 0.15, Fabric's loader contains MixinExtras.
  if (compareDottedVersion(provided.fabricloader, '0.15') >= 0) provided.mixinextras ??= UNKNOWN_VERSION
  return provided
}

/** Returns the version of FML, the mod loader within Forge, which old mods require. Before 1.8, it followed the version of the game. */
function getFmlVersion(minecraft: string): string {
  const [, minor = 0, patch = 0] = minecraft.split('.').map(Number)
  return `${minor < 8 ? `${minor}.${patch}` : '8.0'}.99.99`
}

/** Returns the newest version of each mod and library, by id. If several files contain the same one, the game loads the newest. */
function getNewestVersions(mods: ModFile[]): Map<string, string> {
  const newest = new Map<string, string>()
  for (const [id, version] of mods.flatMap(({ provideRuntime }) => Object.entries(provideRuntime))) {
    const other = newest.get(id)
    if (!other || (version && parseVersion(`${version}`).compareTo(parseVersion(`${other}`)) > 0)) newest.set(id, version)
  }
  return newest
}

/** Returns the loaders whose mods an instance can load. If a mod supports several of them, its requirements for the first one apply. */
export function getAllowedLoaders({ forge, fabricLoader, neoForged, quiltLoader }: RuntimeVersions, mods: ModFile[]): ModLoaderName[] {
  // With the mod "fabric_api", Forge and NeoForge also load Fabric's mods.
  const guests = mods.some(({ modId }) => modId === 'fabric_api') ? (['fabric'] as const) : []
  if (forge) return ['forge', ...guests]
  if (fabricLoader) return ['fabric']
  // The first versions of NeoForge read the metadata for Forge.
  if (neoForged) return ['neoforge', 'forge', ...guests]
  return quiltLoader ? ['quilt', 'fabric'] : []
}
