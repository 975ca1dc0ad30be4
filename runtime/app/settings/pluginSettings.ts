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

/** What the file must have. Everything else in the state only holds while the program runs. */
const SAVED = SettingSchema.required as (keyof SettingsData)[]

/** Offers the launcher's settings, and keeps their file in step with them. */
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
      // The system names a region too ("ru-RU"), but texts are found by the name of their language.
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
  // Also waits for the settings to load: a program that quits at once must not save what it has not read.
  app.registryDisposer(save)

  const settings = await loading
  settings.subscribeAll(() => {
    clearTimeout(timer)
    timer = setTimeout(save, SAVE_DELAY)
  })
  app.registry.register(kSettings, settings)
}
