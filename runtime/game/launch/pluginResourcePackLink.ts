import type { LauncherApp } from '../../core/LauncherApp.ts'
import { kGameDataPath } from '../../core/registry/keys.ts'
import { kFindService } from '../../core/services/findService.ts'
import { LaunchService } from './LaunchService.ts'
import { createResourcesLink } from './middlewares/resourcesLink.ts'

/**
 * Registers the middleware for resource packs with the launch service, after fetching from the
 * registry the path resolver and service finder that it is created with.
 */
export async function pluginResourcePackLink(app: LauncherApp) {
  const launchService = await app.registry.get(LaunchService)
  const getPath = await app.registry.get(kGameDataPath)
  const findService = await app.registry.get(kFindService)
  launchService.registerMiddleware(createResourcesLink(getPath, findService, app.getLogger('ResourcePackLink')))
}
