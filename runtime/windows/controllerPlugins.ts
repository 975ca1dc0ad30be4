import { gameLaunch } from './gameLaunch.ts'
import { i18n } from './i18n.ts'
import type { ControllerPlugin } from './LauncherAppController.ts'
import { taskProgressPlugin } from './taskProgressPlugin.ts'
import { themePlugin } from './themePlugin.ts'
import { trayPlugin } from './trayPlugin.ts'
import { windowController } from './windowController.ts'

export const controllerPlugins: ControllerPlugin[] = [
  i18n, // before the tray, which needs the texts in the right language
  gameLaunch,
  taskProgressPlugin,
  trayPlugin,
  windowController,
  themePlugin,
]
