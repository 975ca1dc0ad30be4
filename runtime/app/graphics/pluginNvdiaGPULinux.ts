import { kSettings } from '../../core/registry/keys.ts'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { LaunchService } from '../../game/launch/LaunchService.ts'
import { listGraphicsVendors, NVIDIA } from './adapters.ts'

/** Starts the game on the NVIDIA card of a Linux machine with two cards. The default is the weaker one. */
export async function pluginNvdiaGPULinux(app: LauncherApp) {
  const launchService = await app.registry.get(LaunchService)
  launchService.registerMiddleware({
    name: 'nvidia-gpu-linux',
    async onBeforeLaunch(_request, { side, options }) {
      if (app.platform.os !== 'linux' || side === 'server') return
      const { enableDedicatedGPUOptimization } = await app.registry.get(kSettings)
      if (!enableDedicatedGPUOptimization || !(await listGraphicsVendors(app.host)).includes(NVIDIA)) return
      // Variables that the user has set for the game have precedence.
      const env = { __NV_PRIME_RENDER_OFFLOAD: '1', __GLX_VENDOR_LIBRARY_NAME: 'nvidia', ...(options.extraExecOption?.env ?? process.env) }
      options.extraExecOption = { ...options.extraExecOption, env }
    },
  })
}
