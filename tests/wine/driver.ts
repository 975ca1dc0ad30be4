// Parts of the journeys' driver that differ under Wine. The tests run on Node for Windows, like the launcher.
import { execFile, spawn, type ChildProcess, type SpawnOptions } from 'node:child_process'
import { once } from 'node:events'
import { basename, join } from 'node:path'
import { promisify } from 'node:util'
import { SECOND_DRIVES } from './places.mjs'

const run = promisify(execFile)

export const isWine = process.platform === 'win32' && !!process.env.WINEPREFIX

const SECOND_DRIVE = SECOND_DRIVES[Number(process.env.VITEST_POOL_ID) - 1]

/** Default folder for games if the user's name has characters that the game does not support. */
export const GAMES_ON_SECOND_DRIVE = `${SECOND_DRIVE}:\\.minecraftx`

/** Environment variables as Windows sets them for a user's programs. The launcher finds the browser by itself. */
export function getWindowsVariables(home: string) {
  return { ...process.env, USERPROFILE: home, APPDATA: join(home, 'AppData/Roaming'), LOCALAPPDATA: join(home, 'AppData/Local'), SECOND_DRIVE }
}

/** Converts a path on drive C for the browser, which is a Linux program. */
export const toBrowserPath = (path: string) => `${process.env.WINEPREFIX}/drive_c${path.slice(2).replaceAll('\\', '/')}`

const running = new Map<ChildProcess, SpawnOptions>()

/** Starts a program that ends with the tests: on Windows, Node ends its child processes when it ends. */
export function startWindowsProcess(program: string, args: string[], options: SpawnOptions) {
  const child = spawn(program, args, options)
  running.set(child, options)
  return child.on('exit', () => running.delete(child))
}

/** Ends all processes that use a home folder, and deletes the folder. */
export async function removeWindowsHome(home: string) {
  for (const [child, { cwd }] of running) if (cwd === home && child.kill()) await once(child, 'exit')
  // Games are ended separately, as they keep running after their launcher has ended.
  await run('endProgramsOf', [basename(home)])
  // Wine cannot delete the symbolic links that a killed browser leaves.
  await run('rm', ['-rf', home, GAMES_ON_SECOND_DRIVE])
}
