import { listQuiltIds } from '#shared/resources/quiltMods'
import type { Resource } from '#shared/resources/Resource'
import { createDictionary } from './createDictionary.ts'

/** Returns the ids by which other mods can require a mod, with their versions. */
export function getModProvidedRuntime({ metadata }: Pick<Resource, 'metadata'>): Record<string, string> {
  const { forge, neoforge, fabric, liteloader, quilt } = metadata
  const provided = createDictionary<string>()
  for (const { modid, version } of [forge, neoforge, quilt].flatMap((mod) => mod?.carriedMods ?? [])) provided[modid] = version
  if (forge) {
    const { manifest = {}, mcmodInfo = [], modAnnotations = [], modContainers = [] } = forge
    // Sinytra Connector lets Forge load Fabric's mods.
    const isConnector = manifest['Automatic-Module-Name'] === 'org.sinytra.connector' || manifest['Implementation-Title'] === 'Connector'
    const loader = manifest['Fabric-Loader-Version']
    if (isConnector && loader) provided.fabricLoader = provided.fabricloader = loader
    for (const { modid, version } of [...modContainers, ...mcmodInfo, ...modAnnotations, forge]) {
      // In many builds, `version` is still the placeholder "${version}" or "@VERSION@".
      if (modid) provided[modid] = (!/[$@]/.test(version) && version) || provided[modid] || ''
    }
  }
  for (const mod of [...(forge?.modsToml ?? []), ...(neoforge ? [neoforge, ...(neoforge.children ?? [])] : [])]) {
    for (const id of [mod.modid, mod.provides ?? []].flat()) provided[id] = mod.version ?? ''
  }
  if (forge || neoforge) {
    // Ids for Forge cannot contain "-". Fabric's mods, which Sinytra Connector loads, name the same libraries with "-".
    for (const [id, version] of Object.entries(provided)) provided[id.replaceAll('_', '-')] ??= version
    if ('fabric_api' in provided) provided.fabric ??= provided.fabric_api
  }
  if (fabric) {
    for (const { id, provides, version } of [fabric].flat()) {
      for (const name of [id, provides ?? []].flat()) provided[name] = version
    }
  }
  if (liteloader) provided[liteloader.name] = liteloader.version ?? ''
  if (quilt?.quilt_loader) for (const { modid, version } of listQuiltIds(quilt.quilt_loader)) provided[modid] = version
  return provided
}
