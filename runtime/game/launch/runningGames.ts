import { execFile } from 'node:child_process'
import { readFile } from 'node:fs/promises'
import { promisify } from 'node:util'
import type { LaunchRequest, LaunchSide } from '#shared/launch/LaunchRequest'
import { OWNER_ONLY, replaceFile } from '../../files/replaceFile.ts'

const run = promisify(execFile)

/** What the next launcher has to know of a game that outlives this one. Only who plays it is offered to end it. */
interface RunningGame extends Pick<LaunchRequest, 'gameDirectory' | 'version' | 'user'> {
  pid: number
  side: LaunchSide
  /** In milliseconds since 1970. */
  startTime: number
}

export const writeRunningGames = (file: string, games: RunningGame[]) => replaceFile(file, JSON.stringify(games), { mode: OWNER_ONLY })

/** The games of earlier launchers that still run. */
export async function readRunningGames(file: string): Promise<RunningGame[]> {
  const games: RunningGame[] = await readFile(file, 'utf8').then(JSON.parse).catch(() => [])
  const running = games.map(async (game) => (isRunning(game.pid) && (await isSameProcess(game)) ? [game] : []))
  return (await Promise.all(running)).flat()
}

export function isRunning(pid: number): boolean {
  try {
    process.kill(pid, 0)
    return true
  } catch {
    return false
  }
}

/** Between the start of a process and the moment that was written down, on a machine that has much to do. */
const MAX_DELAY = 10_000

/** Systems give the number of a process that has ended to another one. */
async function isSameProcess({ pid, startTime }: RunningGame): Promise<boolean> {
  const [program, args] =
    process.platform === 'win32'
      ? ['powershell.exe', ['-NoProfile', '-NonInteractive', '-Command', `(Get-Process -Id ${pid}).StartTime.ToUniversalTime().ToString('o')`]]
      : ['ps', ['-o', 'lstart=', '-p', `${pid}`]]
  const { stdout } = await run(program as string, args as string[], { windowsHide: true, env: { ...process.env, LC_ALL: 'C', TZ: 'UTC' } }).catch(() => ({ stdout: '' }))
  const text = stdout.trim()
  return Math.abs(Date.parse(text.endsWith('Z') ? text : `${text} UTC`) - startTime) < MAX_DELAY
}
