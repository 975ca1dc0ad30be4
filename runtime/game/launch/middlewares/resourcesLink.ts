import { basename, dirname, join } from 'node:path'
import { AnyError } from '#shared/exceptions/AnyError'
import type { InstanceOptionsServiceMethods } from '#shared/services/InstanceOptionsService'
import { InstanceOptionsServiceKey } from '#shared/services/keys'
import type { Logger } from '../../../core/logs/Logger.ts'
import type { PathResolver } from '../../../core/registry/keys.ts'
import type { FindService } from '../../../core/services/findService.ts'
import { linkWithTimeoutOrCopy } from '../../../files/links.ts'
import { makeFolder } from '../../../files/makeFolder.ts'
import { exists } from '../../../files/presence.ts'
import { resolveInside } from '../../../files/resolveInside.ts'
import type { LaunchMiddleware } from '../LaunchMiddleware.ts'

/** Brings the packs that an instance uses from the shared folders into the instance. */
export function createResourcesLink(getPath: PathResolver, findService: FindService, logger: Logger): LaunchMiddleware {
  async function linkResourcePacks(options: InstanceOptionsServiceMethods, instancePath: string) {
    const { resourcePacks = [] } = await options.getGameOptions(instancePath)
    const names = resourcePacks.map(getFileName).filter((name) => name !== undefined)
    await Promise.all(names.map((name) => linkPack('resourcepacks', name, instancePath, 'LinkResourcePackError')))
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

  async function linkPack(folder: string, name: string, instancePath: string, errorName: string) {
    try {
      const source = resolveInside(getPath(folder), name)
      const target = resolveInside(join(instancePath, folder), name)
      if ((await exists(target)) || !(await exists(source))) return
      await makeFolder(dirname(target))
      await linkWithTimeoutOrCopy(source, target)
    } catch (cause) {
      logger.error(new AnyError(errorName, `Fail to link ${name} into ${instancePath}`, { cause }))
    }
  }

  return {
    name: 'resources-link',
    async onBeforeLaunch({ gameDirectory }, { side }) {
      if (side !== 'client') return
      const options = await findService(InstanceOptionsServiceKey)
      await Promise.all([linkResourcePacks(options, gameDirectory), linkShaderPack(options, gameDirectory)])
    },
  }
}

/** The file that an entry of the game's options means. Entries such as "vanilla" or "mod:pack" mean none. */
function getFileName(entry: string): string | undefined {
  const name = entry.replace(/^file\//, '')
  const isFile = name !== entry || !entry.includes('/')
  return isFile && name !== 'vanilla' && !name.includes(':') ? name : undefined
}
