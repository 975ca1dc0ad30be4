import { homedir } from 'node:os'
import { join } from 'node:path'
import type { SystemFolder, UserFolder } from '../DesktopHost.ts'
import { readRegistryText } from './readRegistryText.ts'
import { runProgram } from './runProgram.ts'

/** The folders' names for `xdg-user-dir` and in the Windows registry. */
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
  }
}

export async function findUserFolder(folder: UserFolder): Promise<string> {
  const { name, xdg, registry } = USER_FOLDERS[folder]
  const standard = join(homedir(), name)
  // Without `xdg-user-dir`, the folder is at its standard place.
  if (process.platform === 'linux') return (await runProgram('xdg-user-dir', [xdg])).output || standard
  if (process.platform === 'win32') return (await readRegistryText(REGISTRY_KEY, registry).catch(() => '')) || standard
  return standard
}
