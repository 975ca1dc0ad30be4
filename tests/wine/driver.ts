// What the driver of journeys does in another way under Wine. The tests themselves run on Windows' Node, as the launcher does.
import { execFile, spawn, type ChildProcess, type SpawnOptions } from 'node:child_process'
import { once } from 'node:events'
import { basename, join } from 'node:path'
import { promisify } from 'node:util'
import { SECOND_DRIVES } from './places.mjs'

const run = promisify(execFile)

export const isWine = process.platform === 'win32' && !!process.env.WINEPREFIX

const SECOND_DRIVE = SECOND_DRIVES[Number(process.env.VITEST_POOL_ID) - 1]

/** Where the first start puts the games of a user whose name has letters that the game cannot bear. */
export const GAMES_ON_SECOND_DRIVE = `${SECOND_DRIVE}:\\.minecraftx`

/** What Windows gives to the programs of a user. The launcher finds the browser by itself. */
export function getWindowsVariables(home: string) {
  return { ...process.env, USERPROFILE: home, APPDATA: join(home, 'AppData/Roaming'), LOCALAPPDATA: join(home, 'AppData/Local'), SECOND_DRIVE }
}

/** The browser is one of Linux. This is for the files on the disk C that a test hands to it. */
export const toBrowserPath = (path: string) => `${process.env.WINEPREFIX}/drive_c${path.slice(2).replaceAll('\\', '/')}`

const running = new Map<ChildProcess, SpawnOptions>()

/** On Windows, Node sees to it that its children end with it. */
export function startWindowsProcess(program: string, args: string[], options: SpawnOptions) {
  const child = spawn(program, args, options)
  running.set(child, options)
  return child.on('exit', () => running.delete(child))
}

/** Ends all that runs on a home folder, and removes it. */
export async function removeWindowsHome(home: string) {
  for (const [child, { cwd }] of running) if (cwd === home && child.kill()) await once(child, 'exit')
  // Games outlive their launcher.
  await run('endProgramsOf', [basename(home)])
  // Wine cannot remove the links that a browser leaves when it is killed.
  await run('rm', ['-rf', home, GAMES_ON_SECOND_DRIVE])
}
