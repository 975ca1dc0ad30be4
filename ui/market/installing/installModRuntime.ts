import type { RuntimeVersions } from '#shared/instances/Instance'
import { InstanceServiceKey } from '#shared/services/keys'
import {
  useFabricGameVersions,
  useFabricLoaderVersions,
  useForgeVersions,
  useNeoForgedVersions,
  useQuiltGameVersions,
  useQuiltLoaderVersions,
} from '../../instance/versionLists/versionLists.ts'
import { getLatestVersion } from '../../instance/versionLists/versionOrder.ts'
import { type FetchCacheConfig, getCached, kFetchCacheConfig } from '../../shell/cache/fetchCache.ts'
import { injection } from '../../shell/models/injection.ts'
import { useService } from '../../shell/services/useService.ts'

/**
 * Gives an instance one of the mod loaders, if there is one for its version of the game. Answers with the one that it has
 * now: with none when these files need none, and with nothing when the instance must not have them.
 */
export type InstallModRuntime = (instancePath: string, runtime: RuntimeVersions, loaders: string[]) => Promise<string[] | undefined>

type FindVersion = (minecraft: string, config: FetchCacheConfig) => Promise<Partial<RuntimeVersions> | undefined>

/** It does not run beside every loader. */
const WITHOUT_OPTIFINE = { optifine: '' }

/** The loaders that instances can be given, by the names that the markets use. */
const LOADERS: Record<string, FindVersion | undefined> = {
  async fabric(minecraft, config) {
    if (!(await getCached(useFabricGameVersions, config)).includes(minecraft)) return undefined
    return { ...WITHOUT_OPTIFINE, fabricLoader: (await getCached(useFabricLoaderVersions, config))[0]?.version }
  },
  async quilt(minecraft, config) {
    if (!(await getCached(useQuiltGameVersions, config)).includes(minecraft)) return undefined
    return { ...WITHOUT_OPTIFINE, quiltLoader: (await getCached(useQuiltLoaderVersions, config))[0]?.version }
  },
  async forge(minecraft, config) {
    const versions = await getCached(useForgeVersions(minecraft), config)
    const version = versions.find(({ type }) => type === 'recommended') ?? versions[0]
    return version && { forge: version.version }
  },
  async neoforge(minecraft, config) {
    const version = getLatestVersion(await getCached(useNeoForgedVersions(minecraft), config))
    return version ? { neoForged: version } : undefined
  },
}

/** The first loader that can be installed decides. */
export function useInstallModRuntime(): InstallModRuntime {
  const { editInstance } = useService(InstanceServiceKey)
  const config = injection(kFetchCacheConfig)

  return async (instancePath, runtime, loaders) => {
    const loader = loaders.find((name) => name === 'minecraft' || LOADERS[name])
    const findVersion = loader && LOADERS[loader]
    if (!findVersion) return []
    const found = await findVersion(runtime.minecraft, config)
    // Without a version of its own, the instance starts the one that its loaders make up.
    if (found) await editInstance({ instancePath, runtime: { ...runtime, ...found }, version: '' })
    return found && [loader]
  }
}
