/*
 * Runs the watcher for full disks with a made-up `statfs` and fake timers, so that the test
 * controls both free space and time. The map `free` holds the number of free blocks of 1 MiB for a
 * folder, and the flag in the settings is read back after a simulated minute.
 */
import { expect, test, vi } from 'vitest'
import { Settings } from '#shared/state/Settings'
import { createTestApp } from '#tests/support/createTestApp'
import { kGameDataPath, kSettings } from '../../core/registry/keys.ts'
import { ServiceStateManager } from '../../core/state/ServiceStateManager.ts'

const free = vi.hoisted(() => new Map<string, number>())
vi.mock('node:fs/promises', async (importOriginal) => ({
  ...(await importOriginal<object>()),
  statfs: async (folder: string) => ({ bsize: 1024 ** 2, bavail: free.get(folder) }),
}))
const { pluginFullDisk } = await import('./pluginFullDisk.ts')

test('the warning of a full disk lasts until there is room again, and comes again', async () => {
  vi.useFakeTimers()
  const { app } = createTestApp()
  Object.assign(app, { appDataPath: '/data' })
  const settings = new ServiceStateManager(app).registerStatic(new Settings(), 'settings')
  app.registry.register(kSettings, settings).register(kGameDataPath, () => '/games')
  await pluginFullDisk(app)
  const wait = async () => (await vi.advanceTimersByTimeAsync(60_000), settings.diskFullError)

  for (const round of [1, 2]) {
    // Round 1 leaves 1 MiB and round 2 leaves 2 MiB, below the limit of 100 MiB. One full disk
    // keeps the warning, although the other has 5000 MiB.
    free.set('/data', 5000).set('/games', round)
    settings.diskFullErrorSet(true)
    expect(await wait()).toBe(true)
    free.set('/games', 5000)
    expect(await wait()).toBe(false)
  }
})
