import type { InstanceData, RuntimeVersions } from '../instances/Instance.ts'
import type { CurseforgeModpackManifest, McbbsModpackManifest, ModrinthModpackManifest } from './manifests.ts'

/** What manifests say of an instance. */
type ModpackInstance = Pick<
  InstanceData,
  'name' | 'author' | 'description' | 'url' | 'modpackVersion' | 'runtime' | 'minMemory' | 'mcOptions' | 'vmOptions'
>

/** The manifest of a Modrinth modpack, still without files. */
export function getModrinthModpackFromInstance(instance: ModpackInstance): ModrinthModpackManifest {
  const { minecraft, forge, fabricLoader, quiltLoader, neoForged } = instance.runtime
  return {
    formatVersion: 1,
    game: 'minecraft',
    versionId: instance.modpackVersion,
    name: instance.name,
    summary: instance.description,
    dependencies: {
      minecraft,
      ...(forge && { forge }),
      ...(fabricLoader && { 'fabric-loader': fabricLoader }),
      ...(quiltLoader && { 'quilt-loader': quiltLoader }),
      ...(neoForged && { neoforge: neoForged }),
    },
    files: [],
  }
}

/** The loaders that an instance has, as CurseForge and MCBBS call them, with their versions. */
const listLoaders = ({ forge, fabricLoader, neoForged, quiltLoader }: RuntimeVersions) =>
  Object.entries({ forge, fabric: fabricLoader, neoforge: neoForged, quilt: quiltLoader }).filter(([, version]) => version)

/** The manifest of a CurseForge modpack, still without files. */
export function getCurseforgeModpackFromInstance(instance: ModpackInstance): CurseforgeModpackManifest {
  return {
    manifestType: 'minecraftModpack',
    manifestVersion: 1,
    minecraft: {
      version: instance.runtime.minecraft,
      modLoaders: listLoaders(instance.runtime).map(([name, version]) => ({ id: `${name}-${version}`, primary: true })),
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
    addons: [['game', instance.runtime.minecraft], ...listLoaders(instance.runtime)].map(([id, version]) => ({ id: id!, version: version! })),
  }
}
