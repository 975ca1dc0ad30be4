import { spawn } from 'node:child_process'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { getProgramCommand } from '#host/system/programCommand'
import { getRecordFile } from './ProgramFolder.ts'

const SCRIPT = 'AutoUpdate.bat'

/**
 * Writes the script that puts a new archive in place of the installed one after the launcher has ended, and starts the
 * launcher again.
 * @returns the command that runs it, in the folder of the script
 */
export async function writeSwapScript(appAsarPath: string, updateAsarPath: string, appDataPath: string): Promise<string[]> {
  const copy = (from: string, to: string) => `copy /Y ${quote(from)} ${quote(to)}`
  // Without the arguments of this start, which may ask for a game or name an address of somebody else's.
  const lines = [
    '@echo off',
    'chcp 65001',
    '%WinDir%\\System32\\timeout.exe 2',
    // By its number: other programs of the user may run on the same runtime.
    `taskkill /f /pid ${process.pid}`,
    copy(updateAsarPath, appAsarPath),
    // What the archive is comes last, as until then the version before it starts.
    copy(getRecordFile(updateAsarPath), getRecordFile(appAsarPath)),
    `start /b "" /d ${quote(process.cwd())} ${getProgramCommand().map(quote).join(' ')}`,
  ]
  await writeFile(join(appDataPath, SCRIPT), lines.map((line) => `${line}\r\n`).join(''))
  // By its bare name: the command line of Windows breaks some paths apart, quoted or not.
  return ['cmd.exe', '/c', SCRIPT]
}

/** Begins only once the launcher has ended: it may still be saving what is open. */
export function startAtExit([program, ...args]: string[], folder: string) {
  process.once('exit', () => {
    spawn(program, args, { cwd: folder, detached: true, stdio: 'ignore', windowsHide: true }).unref()
  })
}

/** A script takes what stands between two "%" for the name of a variable. */
const quote = (text: string) => `"${text.replaceAll('%', '%%')}"`
