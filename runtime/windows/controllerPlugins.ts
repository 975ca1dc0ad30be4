import { gameLaunch } from './gameLaunch.ts'
import { i18n } from './i18n.ts'
import type { ControllerPlugin } from './LauncherAppController.ts'
import { taskProgressPlugin } from './taskProgressPlugin.ts'
import { themePlugin } from './themePlugin.ts'
import { trayPlugin } from './trayPlugin.ts'
import { windowController } from './windowController.ts'

/** Features of the windows, in the order in which they are added. */
export const controllerPlugins: ControllerPlugin[] = [
  // There is no plugin for the identity of notifications: the browser that shows the windows also shows these.
  i18n, // before the tray, which needs the texts in the right language
  gameLaunch,
  taskProgressPlugin,
  trayPlugin,
  windowController,
  themePlugin,
]
