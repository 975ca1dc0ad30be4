import type { LauncherApp } from '../core/LauncherApp.ts'
import { LaunchService } from '../game/launch/LaunchService.ts'
import { InstanceServerInfoService } from './InstanceServerInfoService.ts'

/** Shares the list of servers again after each game, even if the game ends while the launcher is not running. */
export async function pluginSharedServers(app: LauncherApp) {
  const { error } = app.getLogger('SharedServers')
  const launchService = await app.registry.get(LaunchService)
  const getServers = () => app.registry.getOrCreate(InstanceServerInfoService)

  launchService.registerMiddleware({
    name: 'shared-servers',
    onBeforeLaunch: async ({ gameDirectory }) => (await getServers()).beginGame(gameDirectory),
  })
  await launchService.followEnds(async ({ gameDirectory, startTime }) => (await getServers()).endGame(gameDirectory, startTime).catch(error))
}
