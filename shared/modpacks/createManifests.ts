import type { InstanceData, RuntimeVersions } from '../instances/Instance.ts'
import { getLoaders } from '../versions/getLoaders.ts'
import { getBareVersion } from '../versions/loaderVersions.ts'
import type { CurseforgeModpackManifest, McbbsModpackManifest, ModrinthModpackManifest } from './manifests.ts'

type ModpackInstance = Pick<InstanceData, 'name' | 'author' | 'description' | 'url' | 'modpackVersion' | 'runtime' | 'minMemory' | 'mcOptions' | 'vmOptions'>

/**
 * Returns the versions of an instance's mod loaders, by the names that CurseForge and MCBBS use. Some installed loaders have the
 * game's version in their own, which no other launcher understands, so it is removed.
 */
function getBareLoaders(runtime: RuntimeVersions): Record<string, string> {
  const { liteloader: _, ...loaders } = getLoaders(runtime)
  return Object.fromEntries(Object.entries(loaders).map(([name, version]) => [name, getBareVersion(version, runtime.minecraft)]))
}

/** Creates the manifest of a Modrinth modpack from an instance. Its files are added later. */
export function getModrinthModpackFromInstance(instance: ModpackInstance): ModrinthModpackManifest {
  const { forge, fabric, quilt, neoforge } = getBareLoaders(instance.runtime)
  return {
    formatVersion: 1,
    game: 'minecraft',
    versionId: instance.modpackVersion,
    name: instance.name,
    summary: instance.description,
    dependencies: {
      minecraft: instance.runtime.minecraft,
      ...(forge && { forge }),
      ...(fabric && { 'fabric-loader': fabric }),
      ...(quilt && { 'quilt-loader': quilt }),
      ...(neoforge && { neoforge }),
    },
    files: [],
  }
}

/** Creates the manifest of a CurseForge modpack from an instance. Its files are added later. */
export function getCurseforgeModpackFromInstance(instance: ModpackInstance): CurseforgeModpackManifest {
  const { minecraft } = instance.runtime
  // On CurseForge, versions of NeoForge for 1.20.1 begin with the game's version, later ones do not.
  const getPrefix = (loader: string) => (loader === 'neoforge' && minecraft === '1.20.1' ? `${loader}-${minecraft}-` : `${loader}-`)
  return {
    manifestType: 'minecraftModpack',
    manifestVersion: 1,
    minecraft: {
      version: minecraft,
      modLoaders: Object.entries(getBareLoaders(instance.runtime)).map(([name, version]) => ({ id: getPrefix(name) + version, primary: true })),
    },
    name: instance.name,
    version: instance.modpackVersion,
    author: instance.author,
    files: [],
    overrides: 'overrides',
  }
}

/** Creates the manifest of an MCBBS modpack from an instance. Its files are added later. */
export function getMcbbsModpackFromInstance(instance: ModpackInstance): McbbsModpackManifest {
  const { minMemory = -1 } = instance
  return {
    manifestType: 'minecraftModpack',
    manifestVersion: 2,
    description: instance.description,
    url: instance.url,
    name: instance.name,
    version: instance.modpackVersion,
    author: instance.author,
    files: [],
    launchInfo: {
      minMemory: minMemory < 0 ? undefined : minMemory,
      launchArgument: instance.mcOptions,
      javaArgument: instance.vmOptions,
    },
    addons: Object.entries({ game: instance.runtime.minecraft, ...getBareLoaders(instance.runtime) }).map(([id, version]) => ({ id, version })),
  }
}
