import { expect, test } from 'vitest'
import type { GlobalLaunchSettings, SettingsData } from '../schemas/setting.ts'
import { Settings } from './Settings.ts'

test('the settings file leaves alone what it does not decide', () => {
  const settings = new Settings()
  const mirrors = settings.apiSets
  settings.diskFullErrorSet(true)
  settings.config({ autoInstallOnAppQuit: true, apiSets: [], globalMinMemory: 512, theme: 'light' } as unknown as SettingsData)
  expect(settings).toMatchObject({
    autoInstallOnAppQuit: true,
    autoDownload: false,
    maxSockets: 64,
    globalMinMemory: 512,
    theme: 'light',
    diskFullError: true,
  })
  expect(settings.apiSets).toBe(mirrors)
  settings.config({ maxSockets: 0 } as SettingsData)
  expect(settings.maxSockets).toBe(0)
})

test('values of the wrong kind are turned away or converted', () => {
  const settings = new Settings()
  settings.autoDownloadSet('yes' as never)
  settings.updateInfoSet('1.0' as never)
  settings.maxSocketsSet('32' as never)
  settings.globalMinMemorySet('8' as never)
  expect(settings).toMatchObject({ autoDownload: false, updateInfo: null, maxSockets: 32, globalMinMemory: 8 })
})

test('the global launch settings are replaced as a whole, in one change', () => {
  const settings = new Settings()
  settings.globalInstanceSetting = () => expect.unreachable('a mutation must not run another')
  settings.config({ globalEnv: { a: '1' } } as unknown as SettingsData)
  expect(settings.globalEnv).toEqual({ a: '1' })
  Settings.prototype.globalInstanceSetting.call(settings, { globalShowLog: true } as GlobalLaunchSettings)
  expect(settings).toMatchObject({ globalShowLog: true, globalEnv: undefined })
})
