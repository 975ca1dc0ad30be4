/*
 * Tests the two plugins that steer a game to the faster graphics card. The helper runs a plugin
 * against a fake app and hands back a launch function, which passes through the middleware the
 * plugin registered and returns the resulting environment. The Linux test compares environments,
 * while the Windows test looks at the files that a fake registry tool leaves behind.
 */
import { chmodSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { hasShell } from '#tests/support/conditions'
import { createTestApp } from '#tests/support/createTestApp'
import { createTestFolder } from '#tests/support/folders'
import { kSettings } from '../../core/registry/keys.ts'
import type { LaunchMiddleware } from '../../game/launch/LaunchMiddleware.ts'
import { LaunchService } from '../../game/launch/LaunchService.ts'
import { pluginNvdiaGPULinux } from './pluginNvdiaGPULinux.ts'
import { pluginPowerMonitor } from './pluginPowerMonitor.ts'

async function start(os: string, vendors: number[], plugin: typeof pluginNvdiaGPULinux, enabled = true) {
  const { app } = createTestApp()
  const hooks: LaunchMiddleware[] = []
  const getGraphicsAdapters = async () => vendors.map((vendorId) => ({ vendorId }))
  // The once-value is used up first, so the first call reports battery power and later calls
  // report mains power.
  const isOnBatteryPower = vi.fn().mockResolvedValue(false).mockResolvedValueOnce(true)
  // Has to happen before the plugin runs, as pluginPowerMonitor reads the system and the adapters
  // while it is being set up.
  Object.assign(app, { platform: { os }, host: { getGraphicsAdapters, isOnBatteryPower } })
  app.registry
    .register(LaunchService, { registerMiddleware: (hook: LaunchMiddleware) => void hooks.push(hook) } as never)
    .register(kSettings, { enableDedicatedGPUOptimization: enabled } as never)
  await plugin(app)
  return async (side: string, options: object = { extraExecOption: { env: { A: 'b' } } }) => {
    for (const hook of hooks) await hook.onBeforeLaunch({} as never, { side, options } as never, {})
    return (options as { extraExecOption: { env: object } }).extraExecOption?.env
  }
}

test('a game on Linux asks for the NVIDIA card, if there is one', async () => {
  const both = { A: 'b', __NV_PRIME_RENDER_OFFLOAD: '1', __GLX_VENDOR_LIBRARY_NAME: 'nvidia' }
  const cards = [0x8086, 0x10de]
  expect(await (await start('linux', cards, pluginNvdiaGPULinux))('client')).toEqual(both)
  const own = { __NV_PRIME_RENDER_OFFLOAD: '0', __GLX_VENDOR_LIBRARY_NAME: 'mesa' }
  // Both variables are already set here, and the user's values must win over the plugin's.
  expect(await (await start('linux', cards, pluginNvdiaGPULinux))('client', { extraExecOption: { env: own } })).toEqual(own)
  expect(await (await start('linux', cards, pluginNvdiaGPULinux))('server')).toEqual({ A: 'b' })
  expect(await (await start('linux', cards, pluginNvdiaGPULinux, false))('client')).toEqual({ A: 'b' })
  expect(await (await start('linux', [0x8086], pluginNvdiaGPULinux))('client')).toEqual({ A: 'b' })
  expect(await (await start('windows', cards, pluginNvdiaGPULinux))('client')).toEqual({ A: 'b' })
})

test.runIf(hasShell)('a Java is recorded on Windows under its whole path, once, at the first launch that is not on battery', async () => {
  const folder = createTestFolder()
  // The fake tool writes its arguments, one per line, to a file named after the first one, QUERY
  // or ADD. Its exit code is 0 only if the ADD file exists, so an ADD call succeeds by creating
  // it.
  const [reg, added] = ['reg', 'ADD'].map((name) => join(folder, name))
  // A query fails until something was added.
  writeFileSync(reg, `#!/bin/sh\nfor word; do echo "$word"; done > "${folder}/$1"\n[ -e '${added}' ]`)
  chmodSync(reg, 0o755)
  vi.stubEnv('PATH', folder)
  // Two vendors are needed: with one, the plugin registers no middleware.
  const launch = await start('windows', [0x8086, 0x10de], pluginPowerMonitor)
  const javaPath = 'C:\\Spiele für 100%\\java.exe'

  await launch('client', { javaPath })
  // On battery, the failed query is not followed by an ADD.
  expect(readdirSync(folder).sort()).toEqual(['QUERY', 'reg'])
  await launch('client', { javaPath })
  const words = readFileSync(added, 'utf8').trim().split('\n')
  // The slice drops the command and the registry key. The path has spaces, an umlaut and a percent
  // sign, and must still arrive as one word.
  expect(words.slice(2)).toEqual(['/v', javaPath, '/t', 'REG_SZ', '/d', 'GpuPreference=2;', '/f'])
  writeFileSync(added, 'chosen by the user')
  // The query now succeeds, so a second ADD must not overwrite the file.
  await launch('client', { javaPath })
  expect(readFileSync(added, 'utf8')).toBe('chosen by the user')
  vi.unstubAllEnvs()
})
