import { join } from 'node:path'
import { SettingSchema, type SettingsData } from '#shared/schemas/setting'
import { Settings } from '#shared/state/Settings'
import { closestLanguage } from '#shared/util/closestLanguage'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { kSettings } from '../../core/registry/keys.ts'
import { ServiceStateManager } from '../../core/state/ServiceStateManager.ts'
import { createSafeFile } from '../../files/safeFile.ts'
import { interfaceLanguages } from '../../windows/interfaceLanguages.ts'

const SAVE_DELAY = 1000

/** Names of the settings that are saved. The shared state has further fields. */
const SAVED = SettingSchema.required as (keyof SettingsData)[]

export async function pluginSettings(app: LauncherApp) {
  const logger = app.getLogger('Settings')
  const file = createSafeFile<SettingsData>(join(app.appDataPath, 'setting.json'), SettingSchema, logger)
  let timer: NodeJS.Timeout | undefined

  async function load() {
    const stateManager = await app.registry.get(ServiceStateManager)
    const settings = stateManager.registerStatic(new Settings(), 'settings')
    try {
      const data = await file.read()
      const locale = data.locale || app.host.getLocale()
      // The system's locale contains a region, such as "ru-RU". The launcher's texts exist only per language.
      const language = closestLanguage(
        locale,
        interfaceLanguages.map((each) => each.locale),
      )
      settings.config({ ...data, locale: language ?? locale })
    } catch (error) {
      logger.error(error as Error)
    }
    return settings
  }

  async function save() {
    clearTimeout(timer)
    const settings = await loading
    const data = Object.fromEntries(SAVED.map((name) => [name, settings[name]])) as unknown as SettingsData
    await file.write(data).catch(logger.error)
  }

  const loading = load()
  // `save` waits until the settings are loaded. Otherwise, a launcher that exits at once would save the defaults.
  app.registryDisposer(save)

  const settings = await loading
  settings.subscribeAll(() => {
    clearTimeout(timer)
    timer = setTimeout(save, SAVE_DELAY)
  })
  app.registry.register(kSettings, settings)
}
