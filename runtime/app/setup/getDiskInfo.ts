import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { getDiskInfo as queryDisks } from 'node-disk-info'
import type { Drive } from '#shared/setup/gameDataFolder'

/** The bytes in one unit of the library's sizes: it passes on what the system's own tool says. */
const UNIT = ({ linux: 1024, darwin: 512 } as Record<string, number>)[process.platform] ?? 1

/** The drives of this machine. Takes seconds on some, and blocks the thread meanwhile. */
export async function getDiskInfo(): Promise<Drive[]> {
  try {
    const drives = await queryDisks()
    return drives.filter(isForUserFiles).map(({ filesystem, blocks, used, available, capacity, mounted }) => {
      // The library's records have getters, which would not survive the way to another thread.
      return { filesystem, blocks, used: used * UNIT, available: available * UNIT, capacity, mounted }
    })
  } catch (error) {
    if (process.platform !== 'win32') throw error
    return queryDrivesByPowerShell()
  }
}

/** Whether it is more than memory, firmware or a program package that the system shows as a drive. */
function isForUserFiles({ filesystem, mounted }: Pick<Drive, 'filesystem' | 'mounted'>): boolean {
  return !/^(devtmpfs|tmpfs|udev|efivarfs)$/.test(filesystem) && !/^\/(boot|snap)\b/.test(mounted)
}

const POWERSHELL_QUERY = 'get-psdrive -psprovider filesystem | select-object name,used,free | ConvertTo-Json'

async function queryDrivesByPowerShell(): Promise<Drive[]> {
  try {
    const { stdout } = await promisify(execFile)('powershell.exe', [POWERSHELL_QUERY], { windowsHide: true })
    return parsePowerShellDrives(stdout)
  } catch {
    return []
  }
}

export function parsePowerShellDrives(output: string): Drive[] {
  const drives = JSON.parse(output)
  if (!Array.isArray(drives)) return []
  return drives.map(({ Name, Used, Free }) => ({
    filesystem: 'NTFS',
    blocks: 0,
    used: Used,
    available: Free,
    capacity: Used + Free,
    mounted: `${Name}:`,
  }))
}
