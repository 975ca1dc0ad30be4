import { kSettings } from '../registry/keys.ts'
import type { LauncherAppController } from './LauncherAppController.ts'

/** Gives the windows the colours that the settings ask for. */
export async function themePlugin(this: LauncherAppController) {
  await this.app.waitEngineReady()
  const { theme } = await this.app.registry.get(kSettings)
  const isKnown = ['dark', 'light', 'system'].includes(theme)
  if (!isKnown) this.logger.warn(`Cannot set theme source to unexpected value ${theme}. Use dark as default.`)
  this.app.host.theme.source = isKnown ? theme : 'dark'
}
