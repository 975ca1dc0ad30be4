import type { RuntimeVersions } from '#shared/instances/Instance'
import { InstanceServiceKey } from '#shared/services/keys'
import { getLatestVersion } from '#shared/versions/versionOrder'
import {
  useFabricGameVersions,
  useFabricLoaderVersions,
  useForgeVersions,
  useNeoForgedVersions,
  useQuiltGameVersions,
  useQuiltLoaderVersions,
} from '../../instance/versionLists/versionLists.ts'
import { type FetchCacheConfig, getCached, kFetchCacheConfig } from '../../shell/cache/fetchCache.ts'
import { injection } from '../../shell/models/injection.ts'
import { useService } from '../../shell/services/useService.ts'

/**
 * Installs a mod loader that some files need into an instance, if there is one for its version of the game. Resolves with the name
 * of the installed loader, an empty list when none is needed, or undefined when the game cannot use the files.
 * @param loaders names of the mod loaders that run the files
 */
export type InstallModRuntime = (instancePath: string, runtime: RuntimeVersions, loaders: string[]) => Promise<string[] | undefined>

interface Loader {
  /** Name of the field in an instance's `runtime` that contains the loader's version. */
  field: 'fabricLoader' | 'quiltLoader' | 'forge' | 'neoForged'
  /** Whether OptiFine cannot run with the loader. */
  excludesOptifine?: boolean
  /** Returns the version of the loader to install. Undefined when there is none for this version of the game. */
  findVersion(minecraft: string, config: FetchCacheConfig): Promise<string | undefined>
}

const getLatest = (versions: { version: string }[]) => getLatestVersion(versions.map(({ version }) => version))

/** Mod loaders that can be installed, by the names that the markets use. */
const LOADERS: Record<string, Loader | undefined> = {
  fabric: {
    field: 'fabricLoader',
    excludesOptifine: true,
    async findVersion(minecraft, config) {
      if (!(await getCached(useFabricGameVersions, config)).includes(minecraft)) return undefined
      return getLatest(await getCached(useFabricLoaderVersions, config))
    },
  },
  quilt: {
    field: 'quiltLoader',
    excludesOptifine: true,
    async findVersion(minecraft, config) {
      if (!(await getCached(useQuiltGameVersions, config)).includes(minecraft)) return undefined
      return getLatest(await getCached(useQuiltLoaderVersions, config))
    },
  },
  forge: {
    field: 'forge',
    async findVersion(minecraft, config) {
      const versions = await getCached(useForgeVersions(minecraft), config)
      return versions.find(({ type }) => type === 'recommended')?.version ?? getLatest(versions)
    },
  },
  neoforge: {
    field: 'neoForged',
    findVersion: async (minecraft, config) => getLatestVersion(await getCached(useNeoForgedVersions(minecraft), config)),
  },
}

export function addLoader(runtime: RuntimeVersions, name: string, version: string): RuntimeVersions {
  const { field, excludesOptifine } = LOADERS[name]!
  return { ...runtime, [field]: version, ...(excludesOptifine && { optifine: '' }) }
}

/** Returns a function that installs a mod loader: the first one of the list that the launcher can install. */
export function useInstallModRuntime(): InstallModRuntime {
  const { editInstance } = useService(InstanceServiceKey)
  const config = injection(kFetchCacheConfig)

  return async (instancePath, runtime, loaders) => {
    const loader = loaders.find((name) => name === 'minecraft' || LOADERS[name])
    const known = loader && LOADERS[loader]
    if (!known) return []
    const version = await known.findVersion(runtime.minecraft, config)
    if (!version) return undefined
    // With an empty `version`, the instance starts the version that results from its mod loaders.
    await editInstance({ instancePath, runtime: addLoader(runtime, loader, version), version: '' })
    return [loader]
  }
}
