import type { InstanceData } from '../instances/Instance.ts'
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

/** The manifest of a CurseForge modpack, still without files. */
export function getCurseforgeModpackFromInstance(instance: ModpackInstance): CurseforgeModpackManifest {
  const { minecraft, forge, fabricLoader, neoForged, quiltLoader } = instance.runtime
  const loaders = Object.entries({ forge, fabric: fabricLoader, neoforge: neoForged, quilt: quiltLoader })
  return {
    manifestType: 'minecraftModpack',
    manifestVersion: 1,
    minecraft: {
      version: minecraft,
      modLoaders: loaders.filter(([, version]) => version).map(([name, version]) => ({ id: `${name}-${version}`, primary: true })),
    },
    name: instance.name,
    version: instance.modpackVersion,
    author: instance.author,
    files: [],
    overrides: 'overrides',
  }
}

/** The manifest of an MCBBS modpack, still without files. It knows neither NeoForge nor Quilt. */
export function getMcbbsModpackFromInstance(instance: ModpackInstance): McbbsModpackManifest {
  const { minecraft, forge, fabricLoader } = instance.runtime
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
    addons: [
      { id: 'game', version: minecraft },
      ...(forge ? [{ id: 'forge', version: forge }] : []),
      ...(fabricLoader ? [{ id: 'fabric', version: fabricLoader }] : []),
    ],
  }
}
