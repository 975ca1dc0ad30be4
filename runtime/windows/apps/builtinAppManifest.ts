import { join } from 'node:path'
import type { IconSet, LauncherAppManifest } from '#shared/apps/LauncherAppManifest'
import { getInternalPageUrl } from '../internalPages.ts'

/** Describes the launcher's own pages in the same form as other launcher apps. */
export function createBuiltinAppManifest(): LauncherAppManifest {
  const picture = (name: string) => join(import.meta.dirname, name)
  const windowIcon = process.platform === 'win32' ? '.ico' : '@256x256.png'
  const iconSets: IconSet = {
    icon: picture(`light${windowIcon}`),
    darkIcon: picture(`dark${windowIcon}`),
    trayIcon: picture('light@tray.png'),
    darkTrayIcon: picture('dark@tray.png'),
    dockIcon: picture('light@256x256.png'),
    darkDockIcon: picture('dark@256x256.png'),
  }
  return {
    name: 'Ostrel Launcher',
    description: 'The default launcher UI',
    url: getInternalPageUrl('index.html'),
    backgroundColor: '0x424242',
    minWidth: 800,
    minHeight: 400,
    defaultWidth: 800,
    defaultHeight: 600,
    vibrancy: false,
    ratio: false,
    screenshots: [],
    iconSets,
    iconUrls: iconSets,
  }
}
