import { gameLaunch } from './gameLaunch.ts'
import { i18n } from './i18n.ts'
import type { LauncherAppController } from './LauncherAppController.ts'
import { taskProgressPlugin } from './taskProgressPlugin.ts'
import { themePlugin } from './themePlugin.ts'
import { trayPlugin } from './trayPlugin.ts'
import { windowController } from './windowController.ts'

/** A function that adds one feature to the windows. It is called once, before the program shows any. */
export type ControllerPlugin = (this: LauncherAppController) => unknown

export const controllerPlugins: ControllerPlugin[] = [
  // The reader of OptiFine's download pages comes first, together with its installer.
  // Notifications need no identity of their own here: they are shown by the browser that shows the windows.
  i18n, // before the tray, which takes its texts in the new language
  gameLaunch,
  taskProgressPlugin,
  trayPlugin,
  windowController,
  themePlugin,
]
