import { spawn } from 'node:child_process'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { getProgramCommand } from '#host/system/programCommand'

const SCRIPT = 'AutoUpdate.bat'

/**
 * Puts a new archive in place of the installed one, and starts the launcher again. What the archive is comes last, as until
 * then the version before it starts. Every path is a variable: a script that held them would be read in the code page of
 * the console, of which there is none. Written as "!…!", what it holds is never looked at again, so that "%" is just a "%".
 */
const LINES = [
  '@echo off',
  '%WinDir%\\System32\\timeout.exe 2',
  // By its number: other programs of the user may run on the same runtime.
  'taskkill /f /pid !LAUNCHER_PROCESS!',
  'copy /Y "!PENDING_UPDATE!" "!INSTALLED_ARCHIVE!"',
  'copy /Y "!PENDING_UPDATE!.json" "!INSTALLED_ARCHIVE!.json"',
  'start /b "" /d "!LAUNCHER_FOLDER!" !LAUNCHER_COMMAND!',
  '',
]

/**
 * Writes the script that installs an update on Windows.
 * @returns the command that runs it, and the variables that it reads
 */
export async function getUpdateAsarViaBatArgs(appAsarPath: string, updateAsarPath: string, appDataPath: string) {
  await writeFile(join(appDataPath, SCRIPT), LINES.join('\r\n'))
  const env = {
    LAUNCHER_PROCESS: String(process.pid),
    PENDING_UPDATE: updateAsarPath,
    INSTALLED_ARCHIVE: appAsarPath,
    LAUNCHER_FOLDER: process.cwd(),
    // Without the arguments of this start, which may ask for a game or name an address of somebody else's.
    LAUNCHER_COMMAND: getProgramCommand()
      .map((part) => `"${part}"`)
      .join(' '),
  }
  // By its bare name: the command line of Windows breaks some paths apart, quoted or not.
  return { command: ['cmd.exe', '/v:on', '/c', SCRIPT], env }
}

/** Begins only once the launcher has ended: it may still be saving what is open. */
export function startAtExit([program, ...args]: string[], folder: string, env: Record<string, string>) {
  process.once('exit', () => {
    spawn(program, args, { cwd: folder, env: { ...process.env, ...env }, detached: true, stdio: 'ignore', windowsHide: true }).unref()
  })
}
