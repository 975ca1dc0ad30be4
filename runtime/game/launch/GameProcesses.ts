import type { ChildProcess } from 'node:child_process'
import type { GameExit, GameProcess } from '#shared/services/LaunchService'
import type { Logger } from '../../core/logs/Logger.ts'
import { isRunning, readRunningGames, writeRunningGames } from './runningGames.ts'

/** How often it is seen whether a game of an earlier launcher still runs. */
const WATCH_INTERVAL = 2000

/** A game from the start of its process until all that it wrote is read. */
export interface FollowedGame extends GameProcess {
  operationId: string
  /** Missing when an earlier launcher has started the game. */
  process?: ChildProcess
  /** When it was first asked to end, on the clock of this program. */
  endingSince?: number
  /** In milliseconds, once its process has ended. */
  duration?: number
}

/** What is known of a game that has ended while no launcher ran. */
export type MissedGame = Pick<GameExit, 'gameDirectory' | 'side' | 'startTime' | 'duration'>

/** The running games. They outlive the launcher, and the next one finds them by a file. */
export class GameProcesses {
  readonly #games = new Map<number, FollowedGame>()

  constructor(
    private readonly file: string,
    private readonly logger: Logger,
  ) {}

  get(pid: number) {
    return this.#games.get(pid)
  }

  list(): GameProcess[] {
    const games = [...this.#games.values()].sort((a, b) => a.pid - b.pid)
    return games.map(({ pid, side, ready, isEnding, startTime, options }) => ({ pid, side, ready, isEnding, startTime, options }))
  }

  add(game: FollowedGame) {
    this.#follow(game)
    this.#save()
  }

  /**
   * Finds the games that earlier launchers have left running. What they write goes nowhere any more, but they can be ended, and
   * nobody takes their files away.
   * @param onEnd called for each of them when it ends
   * @returns those that have ended since
   */
  async findEarlier(onEnd: (game: FollowedGame) => void): Promise<MissedGame[]> {
    const missed: MissedGame[] = []
    for (const { pid, side, startTime, endTime, ...options } of await readRunningGames(this.file)) {
      if (endTime) missed.push({ gameDirectory: options.gameDirectory, side, startTime, duration: endTime - startTime })
      else this.#follow({ pid, side, startTime, options, operationId: '', ready: true, isEnding: false }, onEnd)
    }
    // Or the next launcher would count them once more.
    if (missed.length) this.#save()
    return missed
  }

  #follow(game: FollowedGame, onEnd?: (game: FollowedGame) => void) {
    const { pid, process, startTime } = game
    // The clock may be set meanwhile.
    const startedAt = performance.now() - (Date.now() - startTime)
    const end = () => {
      game.duration = Math.round(performance.now() - startedAt)
      this.#games.delete(pid)
      this.#save()
      onEnd?.(game)
    }
    this.#games.set(pid, game)
    if (process) return void process.once('exit', end)
    const timer = setInterval(() => {
      if (isRunning(pid)) return
      clearInterval(timer)
      end()
    }, WATCH_INTERVAL).unref()
  }

  #save() {
    const games = [...this.#games.values()].map(({ pid, side, startTime, options: { gameDirectory, version, user } }) => ({
      pid,
      side,
      startTime,
      gameDirectory,
      version,
      user,
    }))
    writeRunningGames(this.file, games).catch((error) => this.logger.warn('The next launcher will not know the running games', error))
  }
}
