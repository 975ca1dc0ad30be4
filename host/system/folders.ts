import { execFileSync } from 'node:child_process'
import { homedir } from 'node:os'
import { join } from 'node:path'
import type { SystemFolder } from '../DesktopHost.ts'
import { readRegistryText } from './readRegistryText.ts'

/** The names of the folders that users may move: as the desktop's own helper, and the Windows registry, know them. */
const USER_FOLDERS = {
  desktop: { name: 'Desktop', xdg: 'DESKTOP', registry: 'Desktop' },
  downloads: { name: 'Downloads', xdg: 'DOWNLOAD', registry: '{374DE290-123F-4565-9164-39C4925E467B}' },
}

const REGISTRY_KEY = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\User Shell Folders'

export function getSystemFolder(folder: SystemFolder): string {
  switch (folder) {
    case 'home':
      return homedir()
    case 'exe':
      return process.execPath
    case 'appData':
      if (process.platform === 'win32') return process.env.APPDATA ?? join(homedir(), 'AppData', 'Roaming')
      if (process.platform === 'darwin') return join(homedir(), 'Library', 'Application Support')
      return process.env.XDG_CONFIG_HOME || join(homedir(), '.config')
    case 'desktop':
    case 'downloads':
      return getUserFolder(USER_FOLDERS[folder])
  }
}

function getUserFolder({ name, xdg, registry }: { name: string; xdg: string; registry: string }): string {
  const standard = join(homedir(), name)
  try {
    if (process.platform === 'linux') return execFileSync('xdg-user-dir', [xdg], { encoding: 'utf8' }).trim() || standard
    if (process.platform === 'win32') return readRegistryText(REGISTRY_KEY, registry) || standard
  } catch {
    // Without the helper nobody can have moved the folder by it.
  }
  return standard
}
