import type { RuntimeVersions } from '#shared/instances/Instance'
import { filterForgeVersion } from '#shared/versions/loaderVersions'
import { parseVersion } from '#shared/versions/mavenVersion'
import type { ModFile, ModLoaderName } from '../ModFile.ts'
import { UNKNOWN_VERSION } from './checkDependencies.ts'
import { createDictionary } from './createDictionary.ts'

/**
 * All that the mods of an instance can count on, by the ids under which they ask for it.
 *
 * @param javaVersion the version of the instance's Java; nothing while it is not known
 */
export function getProvidedRuntime(runtime: RuntimeVersions, javaVersion: string | undefined, enabledMods: ModFile[]): Record<string, string> {
  const provided = Object.assign(createDictionary<string>(), runtime, {
    // Java 8 calls itself "1.8.0".
    java: javaVersion?.replace(/^1\./, '') || UNKNOWN_VERSION,
    neoforge: runtime.neoForged ?? '',
    fabricloader: runtime.fabricLoader ?? '',
  })
  // For 1.20.1 it is still Forge, by name and number.
  const neoForged = filterForgeVersion(runtime.neoForged)
  if (neoForged && runtime.minecraft === '1.20.1') provided.forge = neoForged
  if (runtime.forge) provided.FML = getFmlVersion(runtime.minecraft)
  if (runtime.quiltLoader) {
    provided.quilt_loader = runtime.quiltLoader
    // Quilt passes for one, and does not say for which version of it.
    provided.fabricloader ||= UNKNOWN_VERSION
  }
  for (const [id, version] of getNewestVersions(enabledMods)) provided[id] = version || UNKNOWN_VERSION
  return provided
}

/** Old mods ask for what loads them in Forge, which followed the game's own numbers until 1.8. */
function getFmlVersion(minecraft: string): string {
  const [, minor = 0, patch = 0] = minecraft.split('.').map(Number)
  return `${minor < 8 ? `${minor}.${patch}` : '8.0'}.99.99`
}

/** Several mods may carry the same library, which may be installed as well. The game loads the newest. */
function getNewestVersions(mods: ModFile[]): Map<string, string> {
  const newest = new Map<string, string>()
  for (const [id, version] of mods.flatMap(({ provideRuntime }) => Object.entries(provideRuntime))) {
    const other = newest.get(id)
    if (!other || (version && parseVersion(`${version}`).compareTo(parseVersion(`${other}`)) > 0)) newest.set(id, version)
  }
  return newest
}

/** The loaders whose lists of needs count in an instance; of these, the first that a mod has. */
export function getAllowedLoaders({ forge, fabricLoader, neoForged, quiltLoader }: RuntimeVersions, mods: ModFile[]): ModLoaderName[] {
  // With it, Forge loads Fabric's mods.
  if (forge) return mods.some(({ modId }) => modId === 'fabric_api') ? ['forge', 'fabric'] : ['forge']
  if (fabricLoader) return ['fabric']
  // Its first versions read the list that is meant for Forge.
  if (neoForged) return ['neoforge', 'forge']
  return quiltLoader ? ['quilt', 'fabric'] : []
}
