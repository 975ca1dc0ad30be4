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

/** What a game reads while it starts, in its folder. */
const READ_AT_START = ['mods', 'config', 'resourcepacks', 'shaderpacks', 'server/mods']

/** How much of the error output is kept for the report at the end. */
const MAX_ERROR_LOG = 1024 * 1024
/** And of both outputs together, which matter when the game has not come so far as to write a log. */
const MAX_LAST_OUTPUT = 64 * 1024

/** A server saves its worlds before it ends. Until then, no impatient click may end it by force. */
const SAVING_TIME = 60_000

/** One launch, from the request to the end of the game. */
interface Launch {
  request: LaunchRequest
  operationId: string
  payload: LaunchPayload
  /** What the hooks of this launch share. */
  context: Record<string, unknown>
}

@ExposeServiceKey(LaunchServiceKey)
export class LaunchService extends AbstractService implements LaunchServiceMethods {
  readonly #middlewares: LaunchMiddleware[] = []
  /** The launches whose games do not run yet, with what ends them, by their operation ids. */
  readonly #launches = new Map<string, { gameDirectory: string; cancelling: AbortController }>()
  readonly #games = new GameProcesses(this.getAppDataPath('running-games.json'), this.logger)

  // These are for the main process. They are properties, so that pages cannot call them.
  /** Whether a game is about to run in the folder: to look for its files and to run the player's own command can take minutes. */
  readonly isStarting = (instancePath: string) => [...this.#launches.values()].some(({ gameDirectory }) => gameDirectory === instancePath)
  /** Adds a hook that runs before and after every launch. */
  readonly registerMiddleware = (middleware: LaunchMiddleware) => void this.#middlewares.push(middleware)
  readonly generateServerOptions = createServerLaunchOption
  /** Keeps why a shortcut failed until a window can show it: it may still be opening. */
  readonly reportShortcutFailure = (failure: ShortcutFailure) => {
    this.#shortcutFailure = failure
    this.emit('shortcut-failed')
  }
  #shortcutFailure?: ShortcutFailure
  /** Tells of every game that ends, first of those that have ended while no launcher ran. */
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
    // Whatever follows the worlds of a game waits for its end.
    this.setMaxListeners(0)
    // Without a listener, an "error" event would end the program.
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
      // Without a token the game still starts, and can be played alone.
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

  /** Ends a game. A server is asked to save its world first. Whoever asks twice does not want to wait any longer. */
  async kill(pid: number) {
    await this.initialize()
    const game = this.#games.get(pid)
    if (!game) return
    const isForced = game.isEnding
    const now = performance.now()
    if (isForced && game.side === 'server' && now - game.endingSince! < SAVING_TIME) return
    game.isEnding = true
    game.endingSince ??= now
    // On Windows, nobody can ask a server without a window in another way. One that is still starting reads it once it is up.
    const readsOrders = game.side === 'server' && (game.ready || process.platform === 'win32')
    // Without its input, a server is ended as by the system, and saves as well.
    if (readsOrders && !isForced && game.process?.stdin) return void game.process.stdin.write('/stop\n')
    // A game that is still loading has no world to save.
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

  /** Without the mods that are still being added, the game would take their blocks out of its worlds for good. */
  async #waitForFiles(gameDirectory: string, signal: AbortSignal) {
    const { works } = this.app
    // It may be on its way out.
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

  /** Tells the pages about a game until it ends. */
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
    // Old versions of the game print the token, and so does the agent.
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

  /** @param end left out for a game of an earlier launcher: nobody knows how it ended */
  #tellEnd({ options, pid, side, operationId, startTime, duration = 0 }: FollowedGame, end: Partial<GameExit> = {}) {
    const unknown = { code: 0, crashReport: '', crashReportLocation: '', errorLog: '', lastOutput: '' }
    this.emit('minecraft-exit', { ...options, pid, side, operationId, startTime, duration, ...unknown, ...end } satisfies GameExit)
  }

  /** Runs a step of a launch, and tells the pages when it begins and ends. */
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

/** Says whether the end of a game was wanted, which its exit code alone does not tell. */
function judgeEnd({ isEnding, side, ready }: GameProcess, end: ProcessExit): ProcessExit {
  // Who has ended the game, by whatever force, is told of no crash, and nothing has to be repaired.
  if (isEnding) return end.code === 0 ? end : { ...end, code: null, signal: 'SIGTERM' }
  // A server that cannot have its port, or its data, gives up as if all were well.
  return side === 'server' && !ready && end.code === 0 ? { ...end, code: 1 } : end
}

/** An external disk can become one that is only read. The game would start all the same, and save no world. */
async function assertWritable(folder: string) {
  await access(folder, constants.W_OK).catch((error) => {
    if (isSystemError(error, 'EROFS')) throw error
  })
}

function assertJava({ java }: LaunchRequest) {
  if (!java) throw new LaunchException({ type: 'launchNoProperJava', javaPath: '' }, 'Cannot launch without a valid java')
}

/**
 * The crash report that a game has named, in the folder where games write theirs. Much of what a game prints comes from servers
 * and other players: they could have any file opened, also one of another machine, which then learns who the player is.
 */
function findCrashReport({ gameDirectory }: LaunchRequest, side: LaunchPayload['side'], named: string): string {
  const name = win32.basename(named)
  return name && join(gameDirectory, side === 'server' ? 'server' : '', 'crash-reports', name)
}

/** The options as the log may show them. */
function describeOptions(options: LaunchPayload['options']): string {
  const hidden: Record<string, string | undefined> = { accessToken: '***', gameProfile: undefined, env: undefined, version: undefined }
  return JSON.stringify(options, (key, value) => (Object.hasOwn(hidden, key) ? hidden[key] : value), 2)
}
