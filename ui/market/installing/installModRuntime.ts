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
 * Gives an instance one of the mod loaders, if there is one for its version of the game. Answers with the one that it has
 * now: with none when these files need none, and with nothing when the instance must not have them.
 */
export type InstallModRuntime = (instancePath: string, runtime: RuntimeVersions, loaders: string[]) => Promise<string[] | undefined>

interface Loader {
  /** Where the version of the loader stands. */
  field: 'fabricLoader' | 'quiltLoader' | 'forge' | 'neoForged'
  /** Whether OptiFine does not run beside it. */
  excludesOptifine?: boolean
  /** The version to install, if there is one for this version of the game. */
  findVersion(minecraft: string, config: FetchCacheConfig): Promise<string | undefined>
}

const getLatest = (versions: { version: string }[]) => getLatestVersion(versions.map(({ version }) => version))

/** The loaders that instances can be given, by the names that the markets use. */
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

/** What an instance has once it is given one of the loaders. */
export function addLoader(runtime: RuntimeVersions, name: string, version: string): RuntimeVersions {
  const { field, excludesOptifine } = LOADERS[name]!
  return { ...runtime, [field]: version, ...(excludesOptifine && { optifine: '' }) }
}

/** The first loader that can be installed decides. */
export function useInstallModRuntime(): InstallModRuntime {
  const { editInstance } = useService(InstanceServiceKey)
  const config = injection(kFetchCacheConfig)

  return async (instancePath, runtime, loaders) => {
    const loader = loaders.find((name) => name === 'minecraft' || LOADERS[name])
    const known = loader && LOADERS[loader]
    if (!known) return []
    const version = await known.findVersion(runtime.minecraft, config)
    if (!version) return undefined
    // Without a version of its own, the instance starts the one that its loaders make up.
    await editInstance({ instancePath, runtime: addLoader(runtime, loader, version), version: '' })
    return [loader]
  }
}
