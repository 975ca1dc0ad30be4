import { chmod, writeFile } from 'node:fs/promises'
import { basename } from 'node:path'
import type { ShortcutOptions } from '../DesktopHost.ts'
import { formatCommand, formatDesktopEntry } from './desktopEntry.ts'
import { getProgramCommand } from './programCommand.ts'
import { runPowerShell } from './runProgram.ts'

const WINDOWS_SCRIPT = `
$shortcut = (New-Object -ComObject WScript.Shell).CreateShortcut($env:TARQ_PATH)
$shortcut.TargetPath = $env:TARQ_TARGET
$shortcut.Arguments = "$env:TARQ_ARGS"
$shortcut.WorkingDirectory = $env:TARQ_FOLDER
if ($env:TARQ_ICON) { $shortcut.IconLocation = "$env:TARQ_ICON,0" }
$shortcut.Save()`

/** Writes a file that starts this program. Answers whether it did: macOS has no such files. */
export async function writeShortcut(path: string, { args = [], icon = '' }: ShortcutOptions): Promise<boolean> {
  const command = [...getProgramCommand(), ...args]
  if (process.platform === 'win32') {
    const [target, ...words] = command
    const values = { TARQ_PATH: path, TARQ_TARGET: target, TARQ_ARGS: words.map(quoteForWindows).join(' '), TARQ_FOLDER: process.cwd(), TARQ_ICON: icon }
    return (await runPowerShell(WINDOWS_SCRIPT, values)).code === 0
  }
  if (process.platform !== 'linux') return false
  await writeFile(path, formatDesktopEntry({ Name: basename(path, '.desktop'), Exec: formatCommand(command), ...(icon && { Icon: icon }) }))
  // Desktops only start what its owner has made a program.
  await chmod(path, 0o755)
  return true
}

/** As Windows programs take their arguments apart: backslashes only count in front of a quote. */
export function quoteForWindows(word: string): string {
  return `"${word.replace(/(\\*)"/g, '$1$1\\"').replace(/\\+$/, '$&$&')}"`
}
