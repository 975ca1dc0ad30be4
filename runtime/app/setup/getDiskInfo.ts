import { runProgram } from '#host/system/runProgram'
import type { Drive } from '#shared/setup/gameDataFolder'

/** The setup page waits for the answer, which never comes where a network drive is lost. In milliseconds. */
const PATIENCE = 4000

/** The drives of this machine. Fails when the system does not tell them. */
export async function getDiskInfo(): Promise<Drive[]> {
  if (process.platform === 'win32') {
    // Whatever the user's profile prints would stand before the list.
    const args = ['-NoProfile', '-NonInteractive', '-Command', POWERSHELL_QUERY]
    return parsePowerShellDrives((await runProgram('powershell.exe', args, { limit: PATIENCE })).output)
  }
  // It also fails when there is a single drive that the user may not see. The others are listed all the same.
  const { code, output, errors } = await runProgram('df', ['-Pk'], { limit: PATIENCE })
  if (!output) throw new Error(`df lists no drives: ${errors || `it ended with code ${code}`}`)
  return parseDriveTable(output)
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
