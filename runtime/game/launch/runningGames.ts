import { readFile, readlink, realpath, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { runPowerShell, runProgram } from '#host/system/runProgram'
import type { LaunchRequest, LaunchSide } from '#shared/launch/LaunchRequest'
import { OWNER_ONLY, replaceFile } from '../../files/replaceFile.ts'
import { isInside } from '../../files/resolveInside.ts'

/** Stored data of a running game, for the next start of the launcher. Only the account that plays it is offered to end it. */
interface RunningGame extends Pick<LaunchRequest, 'gameDirectory' | 'version' | 'user'> {
  pid: number
  side: LaunchSide
  /** Time at which the game started, in ms since 1970. */
  startTime: number
}

export const writeRunningGames = (file: string, games: RunningGame[]) => replaceFile(file, JSON.stringify(games), { mode: OWNER_ONLY })

/** Returns the games that earlier launchers have started. Games that have ended since then get an `endTime`. */
export async function readRunningGames(file: string): Promise<(RunningGame & { endTime?: number })[]> {
  const games: RunningGame[] = await readFile(file, 'utf8')
    .then(JSON.parse)
    .catch(() => [])
  const look = async (game: RunningGame) => (isRunning(game.pid) && (await isSameProcess(game)) ? game : { ...game, endTime: await findEndTime(game) })
  return Promise.all(games.map(look))
}

/** Estimates when a game has ended: it writes into its log until its end. */
async function findEndTime({ side, startTime, gameDirectory }: RunningGame): Promise<number> {
  const log = join(gameDirectory, side === 'server' ? 'server' : '', 'logs/latest.log')
  const { mtimeMs } = await stat(log).catch(() => ({ mtimeMs: 0 }))
  return Math.max(startTime, Math.min(Math.floor(mtimeMs), Date.now()))
}

export function isRunning(pid: number): boolean {
  try {
    process.kill(pid, 0)
    return true
  } catch {
    return false
  }
}

/** Maximum difference between the start of a process and the stored start time, in ms. It grows on a busy machine. */
const MAX_DELAY = 10_000

/** Whether the process is still the same game. Systems reuse the pid of a process that has ended. */
async function isSameProcess({ pid, startTime, gameDirectory }: RunningGame): Promise<boolean> {
  if (process.platform === 'linux' && (await runsIn(gameDirectory, pid))) return true
  const { output: text } =
    process.platform === 'win32'
      ? await runPowerShell("(Get-Process -Id $env:TARQ_PID).StartTime.ToUniversalTime().ToString('o')", { TARQ_PID: `${pid}` })
      : await runProgram('ps', ['-o', 'lstart=', '-p', `${pid}`], { env: { LC_ALL: 'C', TZ: 'UTC' } })
  return Math.abs(Date.parse(text.endsWith('Z') ? text : `${text} UTC`) - startTime) < MAX_DELAY
}

/** Whether a process runs in this folder. On Linux, its start time is no proof, as that shifts when the clock is set. */
async function runsIn(folder: string, pid: number): Promise<boolean> {
  const paths = Promise.all([realpath(folder), readlink(`/proc/${pid}/cwd`)])
  return paths.then(
    ([game, current]) => isInside(game, current),
    () => false,
  )
}
