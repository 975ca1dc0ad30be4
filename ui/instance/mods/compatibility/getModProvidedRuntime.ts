import { listQuiltIds } from '#shared/resources/quiltMods'
import type { Resource } from '#shared/resources/Resource'
import { createDictionary } from './createDictionary.ts'

/** Returns the ids by which other mods can require a mod, with their versions. */
export function getModProvidedRuntime({ metadata }: Pick<Resource, 'metadata'>): Record<string, string> {
  const { forge, neoforge, fabric, liteloader, quilt } = metadata
  const provided = createDictionary<string>()
  for (const { modid, version } of [forge, neoforge, quilt].flatMap((mod) => mod?.carriedMods ?? [])) provided[modid] = version
  if (forge) {
    const { manifest = {}, modsToml = [], mcmodInfo = [], modAnnotations = [], modContainers = [] } = forge
    // Sinytra Connector lets Forge load Fabric's mods.
    const isConnector = manifest['Automatic-Module-Name'] === 'org.sinytra.connector' || manifest['Implementation-Title'] === 'Connector'
    const loader = manifest['Fabric-Loader-Version']
    if (isConnector && loader) provided.fabricLoader = provided.fabricloader = loader
    for (const { modid, version } of [...modContainers, ...mcmodInfo, ...modAnnotations, forge]) {
      // In many builds, `version` is still the placeholder "${version}" or "@VERSION@".
      if (modid) provided[modid] = (!/[$@]/.test(version) && version) || provided[modid] || ''
    }
    for (const mod of modsToml) {
      for (const id of [mod.modid, mod.provides ?? []].flat()) provided[id] = mod.version ?? ''
    }
    const api = provided.fabric_api
    if (api !== undefined) {
      provided['fabric-api'] ??= api
      provided.fabric ??= api
    }
  }
  if (neoforge) {
    for (const mod of [neoforge, ...(neoforge.children ?? [])]) provided[mod.modid] = mod.version ?? ''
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
