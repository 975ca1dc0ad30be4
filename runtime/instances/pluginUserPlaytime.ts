import type { GameStart } from '#shared/services/LaunchService'
import type { LauncherApp } from '../core/LauncherApp.ts'
import { LaunchService } from '../game/launch/LaunchService.ts'
import { InstanceService } from './InstanceService.ts'

/** Stores when each instance was last played, and its total play time. Servers do not count, as they also run without players. */
export async function pluginUserPlaytime(app: LauncherApp) {
  const { error } = app.getLogger('UserPlaytime')
  const launchService = await app.registry.get(LaunchService)

  launchService.on('minecraft-start', async ({ gameDirectory, side }: GameStart) => {
    if (side === 'server') return
    const instances = await app.registry.getOrCreate(InstanceService)
    await instances.editInstance({ instancePath: gameDirectory, lastPlayedDate: Date.now() }).catch(error)
  })

  await launchService.followEnds(async ({ gameDirectory, side, duration }) => {
    if (side === 'server') return
    const instances = await app.registry.getOrCreate(InstanceService)
    const instance = (await instances.getSharedInstancesState()).all[gameDirectory]
    if (!instance) return
    await instances.editInstance({ instancePath: gameDirectory, playtime: instance.playtime + duration }).catch(error)
  })
}
