import { join } from 'node:path'
import type { LauncherApp } from '../core/LauncherApp.ts'
import { kGameDataPath } from '../core/registry/keys.ts'
import { isHardLinked, restoreHardLink } from '../files/links.ts'
import { LaunchService } from '../game/launch/LaunchService.ts'
import { SERVERS } from './InstanceServerInfoService.ts'

/** Keeps the list of servers shared: the game puts a new file in its place whenever the player changes it. */
export async function pluginSharedServers(app: LauncherApp) {
  const launchService = await app.registry.get(LaunchService)
  const getPath = await app.registry.get(kGameDataPath)
  launchService.registerMiddleware({
    name: 'shared-servers',
    async onBeforeLaunch({ gameDirectory }, _payload, context) {
      const file = join(gameDirectory, SERVERS)
      if (await isHardLinked(getPath(SERVERS), file)) context.sharedServers = file
    },
    async onAfterLaunch(_exit, _payload, { sharedServers }) {
      if (typeof sharedServers === 'string') await restoreHardLink(getPath(SERVERS), sharedServers)
    },
  })
}
