/*
 * Checks how `Browser.start` deals with a program that fails, and with a profile that an earlier
 * browser has left behind or still holds.
 */
import { readdirSync, symlinkSync } from 'node:fs'
import { hostname } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { startDisplay } from '#tests/driver/display'
import { canLink, hasLinuxDesktop } from '#tests/support/conditions'
import { createTestFolder } from '#tests/support/folders'
import { Browser } from './Browser.ts'
import { findBrowser } from './findBrowser.ts'
import { unlockProfile } from './unlockProfile.ts'

test('a browser that ends at once is told of', async () => {
  // Node stands in for a broken browser: it refuses the browser's flags, and exits.
  const options = { program: process.execPath, profile: createTestFolder(), windowClass: 'test', trustedOrigins: [], hosts: {} }
  // Each exit with an error code counts as a failure, and the third one makes `start` give up.
  await expect(Browser.start(options)).rejects.toThrow('does not start')
})

test.runIf(hasLinuxDesktop)('a browser that has outlived its launcher makes room for the next one', async () => {
  const display = await startDisplay()
  vi.stubEnv('DISPLAY', display.name)
  const options = { program: findBrowser()!, profile: createTestFolder(), windowClass: 'test', trustedOrigins: [], hosts: {} }
  const abandoned = await Browser.start(options)
  // The first browser still holds the profile, so this start has to repeat its attempts until that
  // one has ended.
  const next = await Browser.start(options)
  expect([abandoned.isRunning, next.isRunning]).toEqual([false, true])
  await next.close()
  await display.close()
})

test.runIf(canLink)('only the lock of another machine is taken from a profile', () => {
  // The link's target names the owner of the lock as host name and process number. It need not
  // exist: `readdirSync` lists the link itself.
  const left = ['old-pc-4711', `${hostname()}-4711`].map((owner) => {
    const profile = createTestFolder()
    symlinkSync(owner, join(profile, 'SingletonLock'))
    unlockProfile(profile)
    return readdirSync(profile)
  })
  expect(left).toEqual([[], ['SingletonLock']])
})
