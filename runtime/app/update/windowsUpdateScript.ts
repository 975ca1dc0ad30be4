import { spawn } from 'node:child_process'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { getProgramCommand } from '#host/system/programCommand'

const SCRIPT = 'AutoUpdate.bat'

/**
 * Batch script that replaces the installed archive by an update, and starts the launcher again. The file that describes the
 * update is copied last: until then, the version before starts. Paths are variables, as the console's code page would break them
 * in a script. "!…!" is expanded last, so "%" in a path has no effect.
 */
const LINES = [
  '@echo off',
  '%WinDir%\\System32\\timeout.exe 2',
  // The launcher is ended by its pid, as other programs of the user may have the same name.
  'taskkill /f /pid !LAUNCHER_PROCESS!',
  'copy /Y "!PENDING_UPDATE!" "!INSTALLED_ARCHIVE!"',
  'copy /Y "!PENDING_UPDATE!.json" "!INSTALLED_ARCHIVE!.json"',
  'start /b "" /d "!LAUNCHER_FOLDER!" !LAUNCHER_COMMAND!',
  '',
]

/** @returns the command that runs the script, and the variables for it */
export async function getUpdateAsarViaBatArgs(appAsarPath: string, updateAsarPath: string, appDataPath: string) {
  await writeFile(join(appDataPath, SCRIPT), LINES.join('\r\n'))
  const env = {
    LAUNCHER_PROCESS: String(process.pid),
    PENDING_UPDATE: updateAsarPath,
    INSTALLED_ARCHIVE: appAsarPath,
    LAUNCHER_FOLDER: process.cwd(),
    // The arguments of this start are not passed on, as they may ask for a launch or contain a URL from another program.
    LAUNCHER_COMMAND: getProgramCommand()
      .map((part) => `"${part}"`)
      .join(' '),
  }
  // The script is started by its name alone, as `cmd.exe` splits some paths even if they are quoted.
  return { command: ['cmd.exe', '/v:on', '/c', SCRIPT], env }
}

/** Starts a program when the launcher exits. Before that, the launcher may still be saving files. */
export function startAtExit([program, ...args]: string[], folder: string, env: Record<string, string>) {
  process.once('exit', () => {
    spawn(program, args, { cwd: folder, env: { ...process.env, ...env }, detached: true, stdio: 'ignore', windowsHide: true }).unref()
  })
}
