/*
 * Applies the theme from the settings to the host, once the engine is ready and again at each
 * themeSet event. A value other than dark, light or system is logged and applied as dark.
 */
import type { Theme } from '#shared/state/Settings'
import { kSettings } from '../core/registry/keys.ts'
import type { LauncherAppController } from './LauncherAppController.ts'

export async function themePlugin(this: LauncherAppController) {
  await this.app.waitEngineReady()
  const settings = await this.app.registry.get(kSettings)

  const apply = (theme: Theme) => {
    const isKnown = ['dark', 'light', 'system'].includes(theme)
    if (!isKnown) this.logger.warn(`Cannot set theme source to unexpected value ${theme}. Use dark as default.`)
    this.app.host.theme.source = isKnown ? theme : 'dark'
  }
  apply(settings.theme)
  settings.subscribe('themeSet', apply)
}
