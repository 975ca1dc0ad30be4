import { stat } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import { AnyError } from '#shared/exceptions/AnyError'
import type { InstanceOptionsServiceMethods } from '#shared/services/InstanceOptionsService'
import { InstanceOptionsServiceKey, InstanceServiceKey } from '#shared/services/keys'
import type { ResolvedVersion } from '#shared/versions/ResolvedVersion'
import type { Logger } from '../../../core/logs/Logger.ts'
import type { PathResolver } from '../../../core/registry/keys.ts'
import type { FindService } from '../../../core/services/findService.ts'
import { copyPassively } from '../../../files/copyPassively.ts'
import { linkWithTimeoutOrCopy, replaceBy } from '../../../files/links.ts'
import { makeFolder } from '../../../files/makeFolder.ts'
import { exists } from '../../../files/presence.ts'
import { resolveInside } from '../../../files/resolveInside.ts'
import { MinecraftFolder } from '../../versions/MinecraftFolder.ts'
import type { LaunchMiddleware } from '../LaunchMiddleware.ts'
import { createPackCheck } from './packCompatibility.ts'

/** Links packs that an instance uses into its folder, from shared folders and from instances with common options. */
export function createResourcesLink(getPath: PathResolver, findService: FindService, logger: Logger): LaunchMiddleware {
  async function linkResourcePacks(options: InstanceOptionsServiceMethods, instancePath: string) {
    const { resourcePacks = [] } = await options.getGameOptions(instancePath)
    const names = resourcePacks.map(getFileName).filter((name) => name !== undefined)
    const areThere = await Promise.all(names.map((name) => exists(join(instancePath, 'resourcepacks', name))))
    const missing = names.filter((_, index) => !areThere[index])
    // Most launches lack no pack. They need not wait for the disks of other instances.
    if (missing.length === 0) return
    const places = [getPath(), ...(await findSharingGames(options, instancePath))]
    await Promise.all(missing.map((name) => linkPack('resourcepacks', name, instancePath, 'LinkResourcePackError', places)))
  }

  /**
   * Finds the instances that share their options with this one: their games remove packs that they lack from the shared options.
   */
  async function findSharingGames(options: InstanceOptionsServiceMethods, instancePath: string): Promise<string[]> {
    const isSharing = (path: string) => options.isGameOptionsLinked(path).catch(() => false)
    if (!(await isSharing(instancePath))) return []
    const { instances } = await (await findService(InstanceServiceKey)).getSharedInstancesState()
    const paths = await Promise.all(instances.map(async ({ path }) => ((await isSharing(path)) ? [path] : [])))
    return paths.flat()
  }

  /** Allows the packs that are made for other versions. Otherwise, the game disables them at its start. */
  async function allowIncompatiblePacks(options: InstanceOptionsServiceMethods, instancePath: string, { minecraftVersion, inheritances }: ResolvedVersion) {
    const { resourcePacks = [], incompatibleResourcePacks } = await options.getGameOptions(instancePath)
    if (resourcePacks.length === 0) return
    const allowed = Array.isArray(incompatibleResourcePacks) ? incompatibleResourcePacks : []
    const isCompatible = await createPackCheck(new MinecraftFolder(getPath()).getVersionJar(inheritances.at(-1)!), minecraftVersion)
    const wanted = new Set(allowed)
    for (const entry of resourcePacks) {
      const name = getFileName(entry)
      // The game ignores files that it cannot read as packs.
      const suits = name && (await isCompatible(join(instancePath, 'resourcepacks', name)).catch(() => undefined))
      // The game also disables a compatible pack if it is in the list of allowed incompatible ones.
      if (suits === false) wanted.add(entry)
      else if (suits) wanted.delete(entry)
    }
    if (isDeepStrictEqual(wanted, new Set(allowed))) return
    await options.editGameSetting({ instancePath, incompatibleResourcePacks: [...wanted] })
  }

  async function linkShaderPack(options: InstanceOptionsServiceMethods, instancePath: string) {
    const all = await Promise.all([
      options.getShaderOptions(instancePath),
      options.getIrisShaderOptions(instancePath).catch(() => undefined),
      options.getOculusShaderOptions(instancePath).catch(() => undefined),
    ])
    const name = all.map((shaderOptions) => shaderOptions?.shaderPack).find(Boolean)
    if (name) await linkPack('shaderpacks', basename(name), instancePath, 'LinkShaderPackError')
  }

  async function linkPack(folder: string, name: string, instancePath: string, errorName: string, places = [getPath()]) {
    try {
      const target = resolveInside(join(instancePath, folder), name)
      if (await exists(target)) return
      const sources = places.map((place) => resolveInside(join(place, folder), name))
      const present = await Promise.all(sources.map(exists))
      const source = sources.find((_, index) => present[index])
      if (!source) return
      await makeFolder(dirname(target))
      if ((await stat(source)).isDirectory()) await replaceBy(target, (beside) => copyPassively(source, beside))
      else await linkWithTimeoutOrCopy(source, target)
    } catch (cause) {
      logger.error(new AnyError(errorName, `Fail to link ${name} into ${instancePath}`, { cause }))
    }
  }

  return {
    name: 'resources-link',
    async onBeforeLaunch({ gameDirectory }, { side, version }) {
      if (side !== 'client') return
      const options = await findService(InstanceOptionsServiceKey)
      await Promise.all([linkResourcePacks(options, gameDirectory), linkShaderPack(options, gameDirectory)])
      await allowIncompatiblePacks(options, gameDirectory, version)
    },
  }
}

/** Returns the file name in an entry of the game's list of packs. Undefined for built-in packs such as "vanilla" or "mod:pack". */
function getFileName(entry: string): string | undefined {
  const name = entry.replace(/^file\//, '')
  const isFile = name !== entry || !entry.includes('/')
  return isFile && name !== 'vanilla' && !name.includes(':') ? name : undefined
}
