/*
 * Registers the middleware that links resources with the launch service. The path getter and the
 * service finder are awaited from the registry first, since the middleware is built from them.
 */
import type { LauncherApp } from '../app/LauncherApp.ts'
import { kGameDataPath } from '../registry/keys.ts'
import { kFindService } from '../services/findService.ts'
import { LaunchService } from './LaunchService.ts'
import { createResourcesLink } from './middlewares/resourcesLink.ts'

/** Lets instances use the packs of the shared folders. */
export async function pluginResourcePackLink(app: LauncherApp) {
  const launchService = await app.registry.get(LaunchService)
  const getPath = await app.registry.get(kGameDataPath)
  const findService = await app.registry.get(kFindService)
  launchService.registerMiddleware(createResourcesLink(getPath, findService, app.getLogger('ResourcePackLink')))
}
