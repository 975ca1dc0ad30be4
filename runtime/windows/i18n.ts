import { kSettings } from '../core/registry/keys.ts'
import { interfaceLanguages } from './interfaceLanguages.ts'
import type { LauncherAppController } from './LauncherAppController.ts'

/** Provides the list of languages, and sets the language of the main process's own texts. */
export async function i18n(this: LauncherAppController) {
  const logger = this.app.getLogger('i18n')
  const settings = await this.app.registry.get(kSettings)
  settings.localesSet(interfaceLanguages)
  logger.log(`Set locale for the app ${interfaceLanguages.map(({ name }) => name).join(',')}`)
  this.i18n.use(settings.locale)

  const follow = (locale: string) => {
    this.i18n.use(locale)
    logger.log(`Set locale for the app ${locale}`)
  }
  settings.subscribe('config', ({ locale }) => follow(locale))
  settings.subscribe('localeSet', follow)
}
