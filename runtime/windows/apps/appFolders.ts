import { join } from 'node:path'
import { toFileName } from '#shared/util/fileNames'
import type { LauncherApp } from '../../core/LauncherApp.ts'

/** Where the launcher apps lie that were installed. */
export const getAppsFolder = (app: LauncherApp) => join(app.appDataPath, 'apps')

/** The folder of an app, named by its address. */
export function getAppRoot(app: LauncherApp, url: string): string {
  const { host, pathname } = new URL(url)
  return join(getAppsFolder(app), toFileName(host + pathname, '@'))
}
