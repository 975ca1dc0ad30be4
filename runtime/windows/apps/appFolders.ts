import { join } from 'node:path'
import { toFileName } from '#shared/util/fileNames'
import type { LauncherApp } from '../../core/LauncherApp.ts'

export const getAppsFolder = (app: LauncherApp) => join(app.appDataPath, 'apps')

export function getAppRoot(app: LauncherApp, url: string): string {
  const { host, pathname } = new URL(url)
  return join(getAppsFolder(app), toFileName(host + pathname, '@'))
}
