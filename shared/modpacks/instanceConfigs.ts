/*
 * Turns the manifests of four modpack formats into one form, a partial instance whose `runtime`
 * holds the versions of the game and its mod loaders. Each format has its own function, which
 * works from its manifest alone and shares no state with the others. Modrinth's loaders are read
 * by key, CurseForge's by the prefix of an id, and those of MCBBS and MultiMC by a whole id.
 * limitModpackConfig accepts the result and removes what a foreign modpack must not set.
 */
import type { InstanceData } from '../instances/Instance.ts'
import type { CurseforgeModpackManifest, McbbsModpackManifest, MMCModpackManifest, ModrinthModpackManifest } from './manifests.ts'

export type ModpackInstanceConfig = Partial<InstanceData> & Pick<InstanceData, 'name' | 'runtime'>

/** Name for an instance of a modpack. Empty if the modpack has none: the launcher then uses the name of the modpack's file. */
const nameWithVersion = (name: string | undefined, version: string | undefined) => (name?.trim() && version ? `${name}-${version}` : (name ?? ''))

export function getInstanceConfigFromModrinthModpack(manifest: ModrinthModpackManifest): ModpackInstanceConfig {
  // A loader that the manifest does not name stays undefined here, while the other formats give an
  // empty text.
  const { dependencies } = manifest
  return {
    name: nameWithVersion(manifest.name, manifest.versionId),
    modpackVersion: manifest.versionId,
    description: manifest.summary,
    runtime: {
      minecraft: dependencies.minecraft,
      forge: dependencies.forge,
      neoForged: dependencies.neoforge,
      fabricLoader: dependencies['fabric-loader'],
      quiltLoader: dependencies['quilt-loader'],
    },
  }
}

export function getInstanceConfigFromCurseforgeModpack(
  manifest: Pick<CurseforgeModpackManifest, 'name' | 'minecraft'> & Partial<CurseforgeModpackManifest>,
): ModpackInstanceConfig {
  const { version: minecraft, modLoaders = [] } = manifest.minecraft
  // The extra character in the slice is the hyphen: for "forge-47.1.0" and the name "forge", it
  // starts at 6 and gives "47.1.0". Matching only the beginning keeps "neoforge-20.4.80" from
  // counting as Forge.
  const loader = (name: string) => modLoaders.find(({ id }) => id.startsWith(name))?.id.slice(name.length + 1) ?? ''
  return {
    name: nameWithVersion(manifest.name, manifest.version),
    modpackVersion: manifest.version,
    author: manifest.author,
    runtime: {
      minecraft,
      forge: loader('forge'),
      fabricLoader: loader('fabric'),
      neoForged: loader('neoforge'),
      quiltLoader: loader('quilt'),
    },
  }
}

export function getInstanceConfigFromMcbbsModpack(manifest: McbbsModpackManifest): ModpackInstanceConfig {
  const { launchInfo, addons = [] } = manifest
  const addon = (name: string) => addons.find(({ id }) => id === name)?.version ?? ''
  // Without `launchInfo`, the result has no keys for memory and arguments at all. A missing
  // `minMemory` is checked before the conversion, as Number(undefined) would be NaN; a text such
  // as "2048" becomes 2048.
  return {
    name: nameWithVersion(manifest.name, manifest.version),
    author: manifest.author,
    url: manifest.url,
    description: manifest.description,
    modpackVersion: manifest.version,
    runtime: {
      minecraft: addon('game'),
      forge: addon('forge'),
      fabricLoader: addon('fabric'),
      neoForged: addon('neoforge'),
      quiltLoader: addon('quilt'),
      liteloader: '',
      yarn: '',
    },
    ...(launchInfo && {
      mcOptions: launchInfo.launchArgument,
      vmOptions: launchInfo.javaArgument,
      minMemory: launchInfo.minMemory === undefined ? undefined : Number(launchInfo.minMemory),
    }),
  }
}

export function getInstanceConfigFromMmcModpack({ json, cfg }: MMCModpackManifest): ModpackInstanceConfig {
  // With several ids, the first matching component in the manifest's order wins, not the first id
  // passed.
  const component = (...uids: string[]) => json.components.find(({ uid }) => uids.includes(uid))?.version
  const minecraft = component('net.minecraft')
  // An empty default, as the loaders have below, would hide that the game's version is unknown, so
  // this stops before a config is made.
  if (minecraft === undefined) throw new TypeError(`The modpack ${cfg.name} does not name a version of the game`)
  return {
    name: cfg.name,
    modpackVersion: '',
    runtime: {
      minecraft,
      forge: component('net.minecraftforge') ?? '',
      fabricLoader: component('net.fabricmc.fabric-loader') ?? '',
      // Some mod loaders have had two ids in MultiMC's files.
      quiltLoader: component('net.quiltmc.quilt-loader', 'org.quiltmc.quilt-loader') ?? '',
      neoForged: component('net.neoforge', 'net.neoforged') ?? '',
    },
  }
}
