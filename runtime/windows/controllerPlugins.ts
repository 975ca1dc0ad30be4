import { gameLaunch } from './gameLaunch.ts'
import { i18n } from './i18n.ts'
import type { ControllerPlugin } from './LauncherAppController.ts'
import { taskProgressPlugin } from './taskProgressPlugin.ts'
import { themePlugin } from './themePlugin.ts'
import { trayPlugin } from './trayPlugin.ts'
import { windowController } from './windowController.ts'

/** Every feature of the windows, in the order in which it is added. */
export const controllerPlugins: ControllerPlugin[] = [
  // Notifications need no identity of their own here: they are shown by the browser that shows the windows.
  i18n, // before the tray, which takes its texts in the new language
  gameLaunch,
  taskProgressPlugin,
  trayPlugin,
  windowController,
  themePlugin,
]
