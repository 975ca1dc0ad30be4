import type { InstanceData, RuntimeVersions } from '../instances/Instance.ts'
import { getLoaders } from '../versions/getLoaders.ts'
import { getBareVersion } from '../versions/loaderVersions.ts'
import type { CurseforgeModpackManifest, McbbsModpackManifest, ModrinthModpackManifest } from './manifests.ts'

/** What manifests say of an instance. */
type ModpackInstance = Pick<InstanceData, 'name' | 'author' | 'description' | 'url' | 'modpackVersion' | 'runtime' | 'minMemory' | 'mcOptions' | 'vmOptions'>

/**
 * The loaders that a modpack can ask for, by the names that CurseForge and MCBBS give these. The versions of some installed ones have
 * that of the game around them, under which nobody else knows them.
 */
function getBareLoaders(runtime: RuntimeVersions): Record<string, string> {
  const { liteloader: _, ...loaders } = getLoaders(runtime)
  return Object.fromEntries(Object.entries(loaders).map(([name, version]) => [name, getBareVersion(version, runtime.minecraft)]))
}

/** The manifest of a Modrinth modpack, still without files. */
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

/** The manifest of a CurseForge modpack, still without files. */
export function getCurseforgeModpackFromInstance(instance: ModpackInstance): CurseforgeModpackManifest {
  const { minecraft } = instance.runtime
  // There, only the first versions of NeoForge, all for one version of the game, begin with that.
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

/** The manifest of an MCBBS modpack, still without files. */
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
