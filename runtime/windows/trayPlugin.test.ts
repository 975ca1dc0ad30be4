/*
 * Follows a click on the tray's update entry to the notification it causes, for a newer version,
 * the same version and a failed check. The host, the settings and the service are small mocks with
 * just the members that the plugin uses.
 */
import { expect, test, vi } from 'vitest'
import type { TrayOptions } from '#host/DesktopHost'
import { createTestApp } from '#tests/support/createTestApp'
import { kSettings } from '../core/registry/keys.ts'
import { kFindService } from '../core/services/findService.ts'
import { createI18n } from './createI18n.ts'
import type { LauncherAppController } from './LauncherAppController.ts'
import { definedLocales } from './messages.ts'
import { trayPlugin } from './trayPlugin.ts'

// The menu has the update entry only if this address is not empty.
vi.mock('../network/services.ts', () => ({ UPDATE_BASE_URL: 'https://updates.example' }))

test.each([
  ['2.0.0', 'New version available: 2.0.0'],
  ['1.0.0', 'You have the newest version'],
  [undefined, 'The check for updates failed. Please try again later.'],
])('who asks the tray for updates hears what came of it: %s', async (name, body) => {
  const { app } = createTestApp()
  // Without a name there is no update information and checkUpdate throws, as in a launcher without
  // a network.
  const settings = { updateInfo: name ? { name } : null, subscribe: () => {} }
  const checkUpdate = async () => {
    if (!name) throw new Error('no network')
  }
  app.registry.register(kSettings, settings as never)
  app.registry.register(kFindService, (async () => ({ checkUpdate, getSettings: async () => settings })) as never)
  const createTray = vi.fn(async (_options: TrayOptions) => ({ update: () => {}, destroy: () => {} }))
  const showNotification = vi.fn()
  const host = { createTray, showNotification, on: () => {} }
  Object.assign(app, { host, version: '1.0.0', platform: { os: 'linux' }, builtinAppManifest: {}, waitEngineReady: async () => {} })
  await trayPlugin.call({ app, i18n: createI18n(definedLocales, 'en'), getIcon: () => '' } as unknown as LauncherAppController)

  // The menu is taken from the options given to createTray, as the mocked update method ignores
  // its own.
  const entry = createTray.mock.lastCall![0].menu.find((item) => item !== 'separator' && item.label === 'Check Update')
  if (entry && entry !== 'separator') entry.onClick()
  // The click handler does not return the promise of the check, so the test has to poll for the
  // notification.
  await vi.waitFor(() => expect(showNotification).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ title: 'Check Update', body })))
})
