import { kSettings } from '../../core/registry/keys.ts'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { LaunchService } from '../../game/launch/LaunchService.ts'
import { listGraphicsVendors, NVIDIA } from './adapters.ts'

/** On Linux, programs start on the weaker of two graphics cards unless their environment asks for the other. */
export async function pluginNvdiaGPULinux(app: LauncherApp) {
  const launchService = await app.registry.get(LaunchService)
  launchService.registerMiddleware({
    name: 'nvidia-gpu-linux',
    async onBeforeLaunch(_request, { side, options }) {
      if (app.platform.os !== 'linux' || side === 'server') return
      const { enableDedicatedGPUOptimization } = await app.registry.get(kSettings)
      if (!enableDedicatedGPUOptimization || !(await listGraphicsVendors(app.host)).includes(NVIDIA)) return
      // The player may have set the same for the game, and knows better.
      const env = { __NV_PRIME_RENDER_OFFLOAD: '1', __GLX_VENDOR_LIBRARY_NAME: 'nvidia', ...(options.extraExecOption?.env ?? process.env) }
      options.extraExecOption = { ...options.extraExecOption, env }
    },
  })
}
