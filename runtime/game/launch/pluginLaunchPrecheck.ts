/*
 * Prepares what launches need: it registers a series of middlewares with the launch service, takes
 * up servers that are still running, and links shared folders into the instances. The services and
 * the path resolver are fetched first, because the middlewares are created with them. Instances
 * that exist at startup are linked at once, later ones when they are added.
 */
import { join } from 'node:path'
import { InstanceOptionsServiceKey, InstanceServiceKey, PeerServiceKey } from '#shared/services/keys'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { kGameDataPath } from '../../core/registry/keys.ts'
import { kPeerFacade } from '../../core/registry/PeerFacade.ts'
import { kFindService } from '../../core/services/findService.ts'
import { VersionService } from '../versions/VersionService.ts'
import { LaunchService } from './LaunchService.ts'
import { createAssetsCheck } from './middlewares/assetsCheck.ts'
import { createAssetsLink } from './middlewares/assetsLink.ts'
import { deadLinks } from './middlewares/deadLinks.ts'
import { createJavaValidation } from './middlewares/javaValidation.ts'
import { linkFolder } from './middlewares/linkFolder.ts'
import { createNativesCheck } from './middlewares/nativesCheck.ts'
import { createServerExposure, exposeRunningServers } from './middlewares/serverExposure.ts'

export async function pluginLaunchPrecheck(app: LauncherApp) {
  const { registry } = app
  const launchService = await registry.get(LaunchService)
  const getPath = await registry.get(kGameDataPath)
  const findService = await registry.get(kFindService)
  const logger = app.getLogger('LaunchPrecheck')
  // Peer support is optional. Without a registered facade this gives undefined instead of looking
  // for the service.
  const getPeers = async () => (registry.has(kPeerFacade) ? findService(PeerServiceKey) : undefined)
  const getServerProperties = async (path: string) => (await findService(InstanceOptionsServiceKey)).getServerProperties(path)

  launchService.registerMiddleware(createJavaValidation(findService))
  launchService.registerMiddleware(createAssetsCheck(getPath, findService))
  launchService.registerMiddleware(createNativesCheck(getPath))
  launchService.registerMiddleware(deadLinks)
  launchService.registerMiddleware(createServerExposure(getPeers, getServerProperties))
  launchService.registerMiddleware(createAssetsLink(getPath, logger))
  // Not awaited, so startup goes on meanwhile, and a failure is logged without stopping the
  // plugin.
  exposeRunningServers(launchService, await registry.get(VersionService), () => findService(PeerServiceKey), getServerProperties).catch((error) =>
    logger.warn('Peers cannot join the servers that still run', error),
  )

  const linkInto = ({ path }: { path: string }) => {
    // The links are made in the background, and neither startup nor the event waits for them.
    for (const name of ['libraries', 'versions']) void linkFolder(getPath(name), join(path, name), logger)
  }
  const instances = await (await findService(InstanceServiceKey)).getSharedInstancesState()
  instances.instances.forEach(linkInto)
  // Nothing is awaited between the loop and this subscription, so no instance can be added
  // unnoticed in between.
  instances.subscribe('instanceAdd', linkInto)
}
