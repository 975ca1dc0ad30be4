import { runProgram } from '#host/system/runProgram'
import type { Drive } from '#shared/setup/gameDataFolder'

/** Timeout for the list of drives, in ms. The setup page waits for it, and a disconnected network drive may never answer. */
const PATIENCE = 4000

/** Lists the drives of this machine. Throws if the system does not report them. */
export async function getDiskInfo(): Promise<Drive[]> {
  if (process.platform === 'win32') {
    // -NoProfile, as the output of the user's PowerShell profile would come before the list.
    const args = ['-NoProfile', '-NonInteractive', '-Command', POWERSHELL_QUERY]
    return parsePowerShellDrives((await runProgram('powershell.exe', args, { limit: PATIENCE })).output)
  }
  // `df` also fails if the user may not see one of the drives, but still lists the others.
  const { code, output, errors } = await runProgram('df', ['-Pk'], { limit: PATIENCE })
  if (!output) throw new Error(`df lists no drives: ${errors || `it ended with code ${code}`}`)
  return parseDriveTable(output)
}

// Without "@(…)", PowerShell returns an object instead of a list if there is only one drive.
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

/** Parses the output of `df -Pk`. The first and the last column may contain spaces. */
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

/** Whether a drive is for files of the user, and not for memory, firmware or a program package. */
function isForUserFiles({ filesystem, mounted }: Drive): boolean {
  return !/^(devtmpfs|tmpfs|udev|efivarfs)$/.test(filesystem) && !/^\/(boot|snap)\b/.test(mounted)
}
