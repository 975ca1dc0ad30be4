import type { ChildProcess } from 'node:child_process'
import type { GameExit, GameProcess } from '#shared/services/LaunchService'
import type { Logger } from '../../core/logs/Logger.ts'
import { isRunning, readRunningGames, writeRunningGames } from './runningGames.ts'

/** Interval for checking whether a game that an earlier launcher has started is still running, in ms. */
const WATCH_INTERVAL = 2000

/** A game, from the start of its process until its whole output is read. */
export interface FollowedGame extends GameProcess {
  operationId: string
  /** Process of the game. Undefined if an earlier launcher has started it. */
  process?: ChildProcess
  /** Time at which the user first ended the game, in ms of `performance.now()`. */
  endingSince?: number
  /** Duration of the game, in ms. Set when its process has ended. */
  duration?: number
}

/** Data of a game that ended while no launcher was running. */
export type MissedGame = Pick<GameExit, 'gameDirectory' | 'side' | 'startTime' | 'duration'>

/** Running games go on when the launcher exits, so their list is stored for the next start. */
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
   * Finds games that earlier launchers have started. Their output is lost, but the user can end them.
   * @param onEnd called when one of these games ends
   * @returns games that have ended since
   */
  async findEarlier(onEnd: (game: FollowedGame) => void): Promise<MissedGame[]> {
    const missed: MissedGame[] = []
    for (const { pid, side, startTime, endTime, ...options } of await readRunningGames(this.file)) {
      if (endTime) missed.push({ gameDirectory: options.gameDirectory, side, startTime, duration: endTime - startTime })
      else this.#follow({ pid, side, startTime, options, operationId: '', ready: true, isEnding: false }, onEnd)
    }
    // Save the list without the ended games. Otherwise, the next launcher would count them again.
    if (missed.length) this.#save()
    return missed
  }

  #follow(game: FollowedGame, onEnd?: (game: FollowedGame) => void) {
    const { pid, process, startTime } = game
    // The duration is measured with `performance.now()`, as the system's clock may be set during the game.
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
