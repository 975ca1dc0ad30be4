import { AnyError } from '#shared/exceptions/AnyError'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { kSettings } from '../../core/registry/keys.ts'
import { LaunchService } from '../../game/launch/LaunchService.ts'
import { listGraphicsVendors } from './adapters.ts'
import { addRegistryKey, queryGPUStatus } from './windowsPreference.ts'

/** Makes Windows start the game on the faster of two graphics cards, unless a card was chosen for this Java before. */
export async function pluginPowerMonitor(app: LauncherApp) {
  if (app.platform.os !== 'windows') return
  const logger = app.getLogger('GPUOptifimizer')
  const launchService = await app.registry.get(LaunchService)
  const vendors = (await listGraphicsVendors(app.host)).join(', ')
  if (!vendors.includes(',')) return logger.log(`Detected GPUs: [${vendors}]`)
  logger.log(`Detected GPUs [${vendors}]. Trying to assign Minecraft JVM to high performance GPU`)

  launchService.registerMiddleware({
    name: 'gpu-optimization',
    async onBeforeLaunch(_request, { side, options: { javaPath } }) {
      if (side === 'server' || !(await app.registry.get(kSettings)).enableDedicatedGPUOptimization) return
      try {
        logger.log(`JVM GPU setting: ${await queryGPUStatus(javaPath)}`)
        return
      } catch (error) {
        logger.warn(`No GPU assignment: ${(error as Error).message}`)
      }
      // On battery, Windows chooses the card. Recording that choice would make it hold for all later launches.
      if (await app.host.isOnBatteryPower()) return
      try {
        await addRegistryKey(javaPath)
        logger.log('Assigned Minecraft JVM to high performance GPU')
      } catch (cause) {
        logger.error(new AnyError('GPUOptimizationError', 'Failed to assign Minecraft JVM to high performance GPU', { cause }))
      }
    },
  })
}
