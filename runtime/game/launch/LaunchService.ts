import type { ChildProcess } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { constants } from 'node:fs'
import { access } from 'node:fs/promises'
import { EOL } from 'node:os'
import { join, win32 } from 'node:path'
import { LaunchException } from '#shared/exceptions/Exception'
import type { LaunchRequest } from '#shared/launch/LaunchRequest'
import { LaunchServiceKey } from '#shared/services/keys'
import type {
  GameExit,
  GameProcess,
  GameStart,
  LaunchOperation,
  LaunchServiceMethods,
  LaunchShortcutOptions,
  ShortcutFailure,
} from '#shared/services/LaunchService'
import { kUserTokenStorage, type UserTokenStorage } from '../../accounts/keys.ts'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { Inject } from '../../core/registry/Inject.ts'
import { kGameDataPath, LauncherAppKey, type PathResolver } from '../../core/registry/keys.ts'
import { AbstractService } from '../../core/services/AbstractService.ts'
import { ExposeServiceKey } from '../../core/services/ExposeServiceKey.ts'
import { isSystemError } from '../../files/presence.ts'
import { VersionService } from '../versions/VersionService.ts'
import { assertPortFree } from './assertPortFree.ts'
import { createLaunchOption, createServerLaunchOption } from './createLaunchOptions.ts'
import { endGroup } from './endGroup.ts'
import { GameProcesses, type FollowedGame, type MissedGame } from './GameProcesses.ts'
import { generateArguments } from './generateArguments.ts'
import { generateArgumentsServer } from './generateArgumentsServer.ts'
import type { LaunchMiddleware, LaunchPayload, LaunchTarget } from './LaunchMiddleware.ts'
import { kEncodingWorker, type EncodingWorker } from './output/EncodingWorker.ts'
import { hideSecret } from './output/hideSecret.ts'
import { OutputDecoder } from './output/OutputDecoder.ts'
import { createMinecraftProcessWatcher, type ProcessExit } from './output/watchProcess.ts'
import { runPreExecuteCommand } from './runPreExecuteCommand.ts'
import { createLaunchShortcut } from './shortcuts/createLaunchShortcut.ts'
import { startProcess } from './startProcess.ts'

/** Folders of an instance that the game reads while it starts. A launch waits until nothing is being written there. */
const READ_AT_START = ['mods', 'config', 'resourcepacks', 'shaderpacks', 'server/mods']

/** Length of the error output that is kept for the report at the end of a game, in characters. */
const MAX_ERROR_LOG = 1024 * 1024
/** Length of the latest output that is kept for each game, in characters. Needed if the game fails before it writes a log. */
const MAX_LAST_OUTPUT = 64 * 1024

/** Time for a server to save its worlds after the user has ended it, in ms. Further clicks do not kill it before. */
const SAVING_TIME = 60_000

/** A launch, from the request to the end of the game. */
interface Launch {
  request: LaunchRequest
  operationId: string
  payload: LaunchPayload
  context: Record<string, unknown>
}

@ExposeServiceKey(LaunchServiceKey)
export class LaunchService extends AbstractService implements LaunchServiceMethods {
  readonly #middlewares: LaunchMiddleware[] = []
  /** Launches whose game is not running yet, by operation id. */
  readonly #launches = new Map<string, { gameDirectory: string; cancelling: AbortController }>()
  readonly #games = new GameProcesses(this.getAppDataPath('running-games.json'), this.logger)

  // The following members are for the main process. They are properties, as pages can call every method.
  /** Whether a launch of the instance is in progress, which can take minutes. */
  readonly isStarting = (instancePath: string) => [...this.#launches.values()].some(({ gameDirectory }) => gameDirectory === instancePath)
  readonly registerMiddleware = (middleware: LaunchMiddleware) => void this.#middlewares.push(middleware)
  readonly generateServerOptions = createServerLaunchOption
  /** Keeps the error of a failed shortcut until a window asks for it, as the window may still be opening. */
  readonly reportShortcutFailure = (failure: ShortcutFailure) => {
    this.#shortcutFailure = failure
    this.emit('shortcut-failed')
  }
  #shortcutFailure?: ShortcutFailure
  /** Calls `listener` for every game that ends, first for those that ended while no launcher was running. */
  readonly followEnds = async (listener: (end: MissedGame) => Promise<void>) => {
    this.on('minecraft-exit', listener)
    await this.initialize()
    for (const game of this.#missedGames) await listener(game)
  }
  #missedGames: MissedGame[] = []

  constructor(
    @Inject(LauncherAppKey) app: LauncherApp,
    @Inject(kGameDataPath) private readonly getPath: PathResolver,
    @Inject(kUserTokenStorage) private readonly tokens: UserTokenStorage,
    @Inject(kEncodingWorker) private readonly encodingWorker: EncodingWorker,
    @Inject(VersionService) private readonly versions: VersionService,
  ) {
    super(app, async () => {
      this.#missedGames = await this.#games.findEarlier((game) => this.#tellEnd(game))
    })
    // Every open list of worlds adds a listener, so Node's warning about leaks would be false.
    this.setMaxListeners(0)
    // Without a listener, Node throws "error" events, which would end the launcher.
    this.on('error', this.error)
  }

  async launch(request: LaunchRequest): Promise<number> {
    const operationId = request.operationId ?? randomUUID()
    const { preExecuteCommand, gameDirectory, user } = request
    const cancelling = new AbortController()
    const { signal } = cancelling
    this.#launches.set(operationId, { gameDirectory, cancelling })
    try {
      await this.initialize()
      const target = await this.#time('parse-version', operationId, () => this.#resolveVersion(request))
      this.log(`Will launch with ${target.version.id} version.`)
      assertJava(request)
      await this.#waitForFiles(gameDirectory, signal)
      await assertWritable(gameDirectory)
      if (preExecuteCommand) {
        const run = () => runPreExecuteCommand(preExecuteCommand, gameDirectory, this.logger, this.#createDecoder(), signal)
        await this.#time('pre-execute-command', operationId, run)
      }
      // Without an access token, the game still starts, and can be played alone.
      const getToken = () => this.#time('get-user-token', operationId, () => this.tokens.get(user!)).catch(() => undefined)
      const token = user && target.side === 'client' ? await getToken() : undefined
      const payload = await this.#createPayload(request, target, token)
      if (payload.side === 'server') await assertPortFree(payload.options.extraExecOption!.cwd as string)

      const launch: Launch = { request, operationId, payload, context: {} }
      await this.#runMiddlewares(launch)
      signal.throwIfAborted()
      this.log(`Launching ${payload.side} with these option...\n${describeOptions(payload.options)}`)
      const process = await this.#time('spawn-minecraft-process', operationId, () => startProcess(payload)).catch((error) => {
        this.#tellMiddlewares((middleware) => middleware.onLaunchFailure?.(payload, launch.context))
        throw error
      })
      this.#follow(process, launch, token)
      return process.pid!
    } catch (error) {
      throw signal.aborted ? error : this.#report(error as Error)
    } finally {
      this.#launches.delete(operationId)
    }
  }

  async cancel(operationId: string) {
    this.#launches.get(operationId)?.cancelling.abort()
  }

  /** The first call asks the game to exit, and a server to save its worlds. A second call kills it. */
  async kill(pid: number) {
    await this.initialize()
    const game = this.#games.get(pid)
    if (!game) return
    const isForced = game.isEnding
    const now = performance.now()
    if (isForced && game.side === 'server' && now - game.endingSince! < SAVING_TIME) return
    game.isEnding = true
    game.endingSince ??= now
    // On Windows, a server without a window can only be asked through its input. It reads the command after its start.
    const readsOrders = game.side === 'server' && (game.ready || process.platform === 'win32')
    // Without access to the server's input, `endGroup` asks the server to exit. It saves its worlds then, too.
    if (readsOrders && !isForced && game.process?.stdin) return void game.process.stdin.write('/stop\n')
    // A game that is still loading can be killed, as it has no world to save.
    if (!(await endGroup(pid, isForced)) && game.side === 'client' && !game.ready) await endGroup(pid, true)
  }

  async getProcesses() {
    await this.initialize()
    return this.#games.list().map(({ pid }) => pid)
  }

  async getGameProcess(pid: number) {
    return (await this.getGameProcesses()).find((game) => game.pid === pid)
  }

  async getGameProcesses(): Promise<GameProcess[]> {
    await this.initialize()
    return this.#games.list()
  }

  async isParked(instancePath: string) {
    await this.initialize()
    return this.#games.list().some(({ options }) => options.gameDirectory === instancePath)
  }

  async generateArguments(request: LaunchRequest) {
    try {
      const target = await this.#resolveVersion(request)
      assertJava(request)
      const { side, options } = await this.#createPayload(request, target, '***')
      return side === 'client' ? await generateArguments(options) : generateArgumentsServer(options)
    } catch (error) {
      throw this.#report(error as Error)
    }
  }

  async reportOperation({ operationId: id, name, duration, success = false }: LaunchOperation) {
    if (duration === undefined) this.emit('launch-performance-pre', { id, name })
    else this.emit('launch-performance', { id, name, duration, success })
  }

  async createLaunchShortcut(options: LaunchShortcutOptions) {
    await createLaunchShortcut(this.app, options)
  }

  async takeShortcutFailure() {
    const failure = this.#shortcutFailure
    this.#shortcutFailure = undefined
    return failure
  }

  async #resolveVersion(request: LaunchRequest): Promise<LaunchTarget> {
    const { side = 'client', version } = request
    try {
      if (side === 'client') return { side, version: await this.versions.resolveLocalVersion(version) }
      return { side, version: await this.versions.resolveServerVersion(version) }
    } catch (cause) {
      this.warn(`Cannot use version: ${version}`, cause)
      throw new LaunchException({ type: 'launchNoVersionInstalled', options: { version } }, undefined, { cause })
    }
  }

  /** Waits until all mods are installed: the game would permanently remove a missing mod's blocks from its worlds. */
  async #waitForFiles(gameDirectory: string, signal: AbortSignal) {
    const { works } = this.app
    // Throws if the instance is just being deleted or moved.
    await works.assertFree({ adds: [gameDirectory] })
    await works.whenFree({ reads: READ_AT_START.map((name) => join(gameDirectory, name)) }, signal)
  }

  async #createPayload(request: LaunchRequest, target: LaunchTarget, token?: string): Promise<LaunchPayload> {
    return target.side === 'client'
      ? { ...target, options: await createLaunchOption(this.app, this.getPath(), request, target.version, token) }
      : { ...target, options: await createServerLaunchOption(this.getPath(), request, target.version) }
  }

  async #runMiddlewares({ request, operationId, payload, context }: Launch) {
    for (const middleware of this.#middlewares) {
      try {
        await this.#time(middleware.name, operationId, async () => middleware.onBeforeLaunch(request, payload, context))
      } catch (error) {
        this.warn('Fail to run plugin', error)
      }
    }
  }

  #tellMiddlewares(tell: (middleware: LaunchMiddleware) => unknown) {
    for (const middleware of this.#middlewares) {
      const run = async () => tell(middleware)
      run().catch((error) => this.warn('Fail to run plugin', error))
    }
  }

  /** Reports the output and state of a game to the pages until it ends. */
  #follow(process: ChildProcess, { request, operationId, payload, context }: Launch, token: string | undefined) {
    const pid = process.pid!
    const startTime = Date.now()
    const game: FollowedGame = { pid, options: request, operationId, process, side: payload.side, ready: false, isEnding: false, startTime }
    let errorLog = ''
    let lastOutput = ''
    const keep = (text: string) => (lastOutput = (lastOutput + text).slice(-MAX_LAST_OUTPUT))

    this.#games.add(game)
    process.stdin?.on('error', (error) => this.warn(`Game ${pid} reads no input`, error))

    const decoder = this.#createDecoder()
    // The access token is printed by old versions of the game, and by the authlib-injector agent.
    const watcher = createMinecraftProcessWatcher(process, undefined, (stream) => hideSecret(decoder.read(stream), token))
    watcher.on('minecraft-stdout', (stdout) => {
      keep(stdout)
      this.emit('minecraft-stdout', { pid, stdout })
    })
    watcher.on('minecraft-stderr', (stderr) => {
      keep(stderr)
      errorLog = (errorLog + stderr).slice(-MAX_ERROR_LOG)
      this.warn(stderr)
      this.emit('minecraft-stderr', { pid, stderr })
    })
    watcher.on('minecraft-window-ready', () => {
      game.ready = true
      this.emit('minecraft-window-ready', { ...request, pid })
    })
    watcher.on('error', (error) => this.emit('error', error))
    watcher.on('minecraft-exit', (end) => {
      const exit = judgeEnd(game, end)
      this.log(`Minecraft exit: ${exit.code}, signal: ${exit.signal}`)
      this.#tellMiddlewares((middleware) => middleware.onAfterLaunch?.(exit, payload, context))
      this.#tellEnd(game, {
        code: exit.code ?? undefined,
        signal: exit.signal ?? undefined,
        crashReport: exit.crashReport,
        crashReportLocation: findCrashReport(request, payload.side, exit.crashReportLocation),
        errorLog: errorLog.replaceAll(EOL, '\n'),
        lastOutput: lastOutput.replaceAll(EOL, '\n'),
      })
    })

    const minecraft = payload.version.minecraftVersion
    this.emit('minecraft-start', { ...request, pid, operationId, minecraft, startTime } satisfies GameStart)
    process.unref()
  }

  #createDecoder() {
    return new OutputDecoder(this.encodingWorker, (error) => this.warn('Fail to decode the output of a program', error))
  }

  /**
   * Reports the end of a game to the pages.
   * @param end details of the end. Unknown for a game that an earlier launcher has started
   */
  #tellEnd({ options, pid, side, operationId, startTime, duration = 0 }: FollowedGame, end: Partial<GameExit> = {}) {
    const unknown = { code: 0, crashReport: '', crashReportLocation: '', errorLog: '', lastOutput: '' }
    this.emit('minecraft-exit', { ...options, pid, side, operationId, startTime, duration, ...unknown, ...end } satisfies GameExit)
  }

  /** Runs a step of a launch, and reports its start, end and duration to the pages. */
  async #time<Result>(name: string, id: string, work: () => Promise<Result>): Promise<Result> {
    this.emit('launch-performance-pre', { id, name })
    const startedAt = performance.now()
    let success = false
    try {
      const result = await work()
      success = true
      return result
    } finally {
      this.emit('launch-performance', { id, name, duration: performance.now() - startedAt, success })
    }
  }

  #report(error: Error): Error {
    if (error.name === 'Error') error.name = 'LaunchGeneralError'
    this.error(error)
    return error
  }
}

/** Corrects the exit code of a game, which alone does not tell whether the game has failed. */
function judgeEnd({ isEnding, side, ready }: GameProcess, end: ProcessExit): ProcessExit {
  // A game that the user has ended did not crash, whatever its exit code is.
  if (isEnding) return end.code === 0 ? end : { ...end, code: null, signal: 'SIGTERM' }
  // A server also exits with 0 if it cannot use its port or its files.
  return side === 'server' && !ready && end.code === 0 ? { ...end, code: 1 } : end
}

/** Throws if the disk is read-only: the game would start, but could not save its worlds. */
async function assertWritable(folder: string) {
  await access(folder, constants.W_OK).catch((error) => {
    if (isSystemError(error, 'EROFS')) throw error
  })
}

function assertJava({ java }: LaunchRequest) {
  if (!java) throw new LaunchException({ type: 'launchNoProperJava', javaPath: '' }, 'Cannot launch without a valid java')
}

/**
 * Path of the crash report that the game's output names. Only its file name is used: other players can write into that output,
 * and could make the launcher open any file.
 */
function findCrashReport({ gameDirectory }: LaunchRequest, side: LaunchPayload['side'], named: string): string {
  const name = win32.basename(named)
  return name && join(gameDirectory, side === 'server' ? 'server' : '', 'crash-reports', name)
}

/** Formats launch options for the log, without the access token. */
function describeOptions(options: LaunchPayload['options']): string {
  const hidden: Record<string, string | undefined> = { accessToken: '***', gameProfile: undefined, env: undefined, version: undefined }
  return JSON.stringify(options, (key, value) => (Object.hasOwn(hidden, key) ? hidden[key] : value), 2)
}
