import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import type { Drive } from '#shared/setup/gameDataFolder'

const run = promisify(execFile)

/** The drives of this machine. Takes seconds on some, and for ever where a network drive does not answer. */
export async function getDiskInfo(signal?: AbortSignal): Promise<Drive[]> {
  if (process.platform === 'win32') {
    // Whatever the user's profile prints would stand before the list.
    const { stdout } = await run('powershell.exe', ['-NoProfile', '-NonInteractive', '-Command', POWERSHELL_QUERY], { windowsHide: true, signal })
    return parsePowerShellDrives(stdout)
  }
  // It also fails when there is a single drive that the user may not see. The others are listed all the same.
  const { stdout } = await run('df', ['-Pk'], { signal }).catch((error) => {
    if (error.stdout) return error
    throw error
  })
  return parseDriveTable(stdout)
}

// Without "@", a machine with a single drive would give no list.
const POWERSHELL_QUERY = 'ConvertTo-Json @(get-psdrive -psprovider filesystem | select-object name,used,free)'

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

/** Reads what `df -Pk` prints. The names at both ends of a line may hold blanks. */
export function parseDriveTable(output: string): Drive[] {
  const lines = output.matchAll(/^(.+?) +(\d+) +(\d+) +(-?\d+) +(\d+%) +(.+)$/gm)
  return Array.from(lines, ([, filesystem, blocks, used, available, capacity, mounted]) => ({
    filesystem: filesystem!,
    blocks: Number(blocks),
    used: Number(used) * 1024,
    available: Number(available) * 1024,
    capacity: capacity!,
    mounted: mounted!,
  })).filter(isForUserFiles)
}

/** Whether it is more than memory, firmware or a program package that the system shows as a drive. */
function isForUserFiles({ filesystem, mounted }: Drive): boolean {
  return !/^(devtmpfs|tmpfs|udev|efivarfs)$/.test(filesystem) && !/^\/(boot|snap)\b/.test(mounted)
}
