import { EventEmitter } from 'node:events'
import type { Server } from 'node:http'
import { mkdir, readFile } from 'node:fs/promises'
import { release } from 'node:os'
import { join } from 'node:path'
import type { DesktopHost } from '#host/DesktopHost'
import type { LauncherAppManifest } from '#shared/apps/LauncherAppManifest'
import type { Environment } from '#shared/services/BaseService'
import { createPromiseSignal } from '#shared/util/promiseSignal'
import { findGameDataFolder } from '../app/setup/findGameDataFolder.ts'
import { getUrlFromArguments } from '../app/startupUrl.ts'
import type { LauncherAppUpdater } from '../app/update/LauncherAppUpdater.ts'
import { handleOnlyNotFound } from '../files/presence.ts'
import { validateDirectory } from '../files/validateDirectory.ts'
import { LauncherAppManager } from '../windows/apps/LauncherAppManager.ts'
import type { LauncherAppController } from '../windows/LauncherAppController.ts'
import { LAUNCHER_NAME } from './launcherName.ts'
import { createLogger, LogEmitter, type Logger } from './logs/Logger.ts'
import { LauncherProtocolHandler } from './protocol/LauncherProtocolHandler.ts'
import { createLocalServer, listen } from './protocol/localServer.ts'
import { kGameDataPath, kSettings, kTempDataPath, LauncherAppKey } from './registry/keys.ts'
import { ObjectFactory } from './registry/ObjectFactory.ts'
import type { SecretStorage } from './secrets/SecretStorage.ts'
import { MutexManager } from './services/MutexManager.ts'
import type { Shell } from './Shell.ts'

/** What the parts of the main process tell each other beyond their services. */
export interface LauncherAppEvents {
  /** The last window has closed. */
  'window-all-closed': []
  /** The program was started again, not with an address of its own scheme. The program is the first argument. */
  'second-instance': [args: string[]]
  /** The main window starts to load its page. */
  'app-booted': [manifest: LauncherAppManifest]
  /** A service method that a window called has ended. */
  'service-call-end': [service: string, method: string, duration: number, success: boolean]
  /** A state that is made on demand is ready. */
  'service-state-init': [id: string]
  /** An update's file comes from a mirror. */
  'download-cdn': [kind: string, file: string]
}

/** The system that the launcher runs on. */
export type Platform = Pick<Environment, 'os' | 'osRelease' | 'arch'>

/** A function of the application object, called once while it is built, that adds one feature. */
export type LauncherAppPlugin = (app: LauncherApp, manifest: LauncherAppManifest) => unknown

/** What an application object is built from. */
export interface LauncherAppParts {
  host: DesktopHost
  shell: Shell
  builtinAppManifest: LauncherAppManifest
  env: Environment['env']
  plugins: LauncherAppPlugin[]
  createSecretStorage(app: LauncherApp): SecretStorage
  createController(app: LauncherApp): LauncherAppController
  createUpdater(app: LauncherApp): LauncherAppUpdater
}

/** How long the end of the program may take: for saving what is open, and again for the desktop to let go. */
const QUIT_TIMEOUT = 10_000

/** Nobody waits for the system to know the launcher's links, and telling it would hold up the first page. */
const SCHEME_DELAY = 3000

const SYSTEM_NAMES: Record<string, Platform['os']> = { win32: 'windows', darwin: 'osx' }

/** The root of the main process. It runs the plugins once while it is built; `start` opens the first window. */
export class LauncherApp extends EventEmitter<LauncherAppEvents> {
  readonly host: DesktopHost
  readonly shell: Shell
  readonly secretStorage: SecretStorage
  readonly builtinAppManifest: LauncherAppManifest
  readonly env: Environment['env']
  readonly platform: Platform = {
    os: SYSTEM_NAMES[process.platform] ?? 'linux',
    osRelease: release(),
    arch: process.arch,
  }
  /** The launcher's own data folder: settings, accounts, logs. */
  readonly appDataPath: string
  /** The folder that the game's own launcher uses. */
  readonly minecraftDataPath: string

  readonly registry = new ObjectFactory()
  readonly mutex = new MutexManager()
  readonly logEmitter = new LogEmitter()
  readonly logger: Logger = this.getLogger('App')
  readonly protocol = new LauncherProtocolHandler()
  readonly server: Server = createLocalServer(this.protocol)
  /** The port on which other programs of this machine reach the launcher. */
  readonly serverPort: Promise<number>
  readonly controller: LauncherAppController
  readonly updater: LauncherAppUpdater
  readonly launcherAppManager: LauncherAppManager
  readonly build = 0
  /** Requests to outside addresses that are not downloads. */
  fetch: typeof fetch = (address, options) => fetch(address, options)
  /** Whether the main window stays hidden until something asks for focus, as in a direct launch. */
  deferredWindowOpen = false

  private gamePath = ''
  private readonly isFirstStart = createPromiseSignal<boolean>()
  private readonly disposers: (() => unknown)[] = []
  private disposal?: Promise<unknown>
  private quitting?: Promise<void>

  constructor(parts: LauncherAppParts) {
    super()
    this.host = parts.host
    this.shell = parts.shell
    this.builtinAppManifest = parts.builtinAppManifest
    this.env = parts.env
    const systemAppData = parts.host.getPath('appData')
    this.appDataPath = join(systemAppData, LAUNCHER_NAME)
    this.minecraftDataPath = join(systemAppData, this.platform.os === 'osx' ? 'minecraft' : '.minecraft')

    this.registry.register(LauncherAppKey, this)
    this.secretStorage = parts.createSecretStorage(this)
    this.controller = parts.createController(this)
    this.updater = parts.createUpdater(this)
    this.launcherAppManager = new LauncherAppManager(this)

    for (const plugin of parts.plugins) {
      try {
        plugin(this, this.builtinAppManifest)
      } catch (error) {
        this.logger.warn(`Fail to load plugin ${plugin.name}`)
        this.logger.error(error as Error)
      }
    }

    this.serverPort = listen(this.server, 25555, (port) => port + 7)
    this.serverPort.then((port) => this.logger.log(`Localhost server is listening on port ${port}`))
  }

  get version() {
    return this.host.version
  }

  get userAgent() {
    return `ostrel/ostrel_minecraft_launcher/${this.version}`
  }

  /** Whether the program has begun to end. */
  get disposed() {
    return !!this.disposal
  }

  /** @param destination the log file, without its ending */
  getLogger(tag: string, destination = 'main'): Logger {
    return createLogger(this.logEmitter, tag, destination)
  }

  async start() {
    await Promise.all([this.setup(), this.waitEngineReady().then(() => this.onEngineReady())])
  }

  waitEngineReady() {
    return this.host.whenReady()
  }

  /** Everything that needs no window: the data folders above all. */
  protected async setup() {
    // The system ends programs with these when the user presses Ctrl+C, closes the terminal or logs out.
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => this.quit())

    this.logger.log(`Boot from ${this.appDataPath}`)
    await mkdir(this.appDataPath, { recursive: true })
    const gamePath = await findGameDataFolder(this, this.isFirstStart)
    try {
      await this.registerGamePath(gamePath)
    } catch (error) {
      this.logger.warn(`Fail to use ${gamePath} as the game data folder`, error)
      await this.registerGamePath(this.appDataPath)
    }
    void this.reportInvalidGamePath(gamePath)
  }

  private async registerUrlScheme() {
    if (await this.host.isDefaultProtocolClient(LAUNCHER_NAME)) return
    const success = await this.host.setAsDefaultProtocolClient(LAUNCHER_NAME)
    this.logger.log(`${success ? 'Successfully' : 'Fail to'} register the ${LAUNCHER_NAME} protocol`)
  }

  private async registerGamePath(path: string) {
    await mkdir(path, { recursive: true })
    this.gamePath = path
    // Read at each call, since the first registration of a key stays: the fallback only changes `gamePath`.
    this.registry.register(kGameDataPath, (...parts) => join(this.gamePath, ...parts))
    await mkdir(join(path, 'temp'), { recursive: true })
    this.registry.register(kTempDataPath, (...parts) => join(this.gamePath, 'temp', ...parts))
  }

  /** Lets the user know why the folder of their choice cannot hold the game data. */
  private async reportInvalidGamePath(path: string) {
    const problem = await validateDirectory(this.platform, path)
    // A folder in use is never empty, and holds all that marks it only once a game is installed.
    if (problem && problem !== 'exists') (await this.registry.get(kSettings)).invalidGameDataPathSet(problem)
  }

  /** Opens the main window as soon as the data folder is settled, or a first start is known. */
  protected async onEngineReady() {
    this.logger.log(`cwd: ${process.cwd()}. env: production`)
    const manifest = await this.chooseLauncherApp()
    await this.controller.activate(manifest, await this.isFirstStart)
    setTimeout(() => this.registerUrlScheme(), SCHEME_DELAY).unref()
    this.logger.log(`Current launcher core version is ${this.version}.`)
    this.logger.log('App booted')
  }

  private async chooseLauncherApp(): Promise<LauncherAppManifest> {
    try {
      const url = await this.getStartupUrl()
      if (!url) return this.builtinAppManifest
      this.logger.log(`Try to use start up url ${url}`)
      const installed = await this.launcherAppManager.tryGetInstalledApp(url)
      if (installed) return installed
      // A link on a web page can start the program with any address.
      if (!(await this.launcherAppManager.isTrusted(url))) return this.builtinAppManifest
      return await this.launcherAppManager.installApp(url)
    } catch (error) {
      this.logger.warn('Fail to use start up url:')
      this.logger.error(error as Error)
      return this.builtinAppManifest
    }
  }

  /** The address of the launcher page that this start asks for, or the one that the user made the default. */
  async getStartupUrl(): Promise<string | undefined> {
    if (this.platform.os === 'windows') {
      this.logger.log(`Try to check the start up url: ${process.argv.join(' ')}`)
      const url = getUrlFromArguments(process.argv.slice(2), this.logger)
      if (url) return url
    }
    this.logger.log("Didn't find the start up url, try to load from config file.")
    const file = join(this.launcherAppManager.root, 'apps.json')
    const content = await readFile(file, 'utf8').catch(handleOnlyNotFound)
    return content && JSON.parse(content).default
  }

  /** Adds work that must be done before the program ends, such as saving a file or stopping a thread. */
  registryDisposer(disposer: () => unknown) {
    this.disposers.push(disposer)
  }

  /** Runs every disposer once; later calls wait for the same run. */
  async dispose() {
    this.disposal ??= Promise.allSettled(this.disposers.map(async (disposer) => disposer()))
    await this.disposal
  }

  /** Ends the program once everything is saved, or after the time limit. */
  quit(): Promise<void> {
    return (this.quitting ??= this.quitGently())
  }

  private async quitGently() {
    this.logger.log('Try to gently close the app')
    const limit = new Promise((resolve) => setTimeout(resolve, QUIT_TIMEOUT))
    await Promise.race([this.dispose(), limit])
    this.host.quit()
    setTimeout(() => this.exit(1), QUIT_TIMEOUT).unref()
  }

  /** Ends the program at once; nothing is saved. */
  exit(code?: number) {
    this.host.exit(code ?? 0)
  }

  /** Quits and starts the program again with these arguments. */
  relaunch(args: string[]): Promise<void> {
    this.host.relaunch(args)
    return this.quit()
  }
}
