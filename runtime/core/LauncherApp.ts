import { EventEmitter } from 'node:events'
import type { Server } from 'node:http'
import { release } from 'node:os'
import { join } from 'node:path'
import type { DesktopHost, DesktopWindow } from '#host/DesktopHost'
import type { LauncherAppManifest } from '#shared/apps/LauncherAppManifest'
import type { Environment } from '#shared/services/BaseService'
import { LAUNCHER_NAME } from './launcherName.ts'
import { createLogger, LogEmitter, type Logger } from './logs/Logger.ts'
import { LauncherProtocolHandler } from './protocol/LauncherProtocolHandler.ts'
import { createLocalServer } from './protocol/localServer.ts'
import { ObjectFactory } from './registry/ObjectFactory.ts'
import type { SecretStorage } from './secrets/SecretStorage.ts'
import { MutexManager } from './services/MutexManager.ts'
import type { Shell } from './Shell.ts'
import { WorkRegister } from './tasks/WorkRegister.ts'

/** Events of the main process that belong to no service. */
interface LauncherAppEvents {
  /** The last window has closed. */
  'window-all-closed': []
  /** The launcher was started again, but not to open a URL of its own scheme. The program itself is the first argument. */
  'second-instance': [args: string[]]
  /** The main window starts to load its page. */
  'app-booted': [manifest: LauncherAppManifest]
  /** A service method that a window has called is finished. The duration is in ms. */
  'service-call-end': [service: string, method: string, duration: number, success: boolean]
  /** A shared state that is loaded on demand is ready. */
  'service-state-init': [id: string]
}

export type Platform = Pick<Environment, 'os' | 'osRelease' | 'arch'>

/** A feature of the main process. Called once, in the constructor of the application object. */
export type LauncherAppPlugin = (app: LauncherApp, manifest: LauncherAppManifest) => unknown

/** A request of a page. `sender` is the window that shows the page. */
interface PageMessage {
  sender: DesktopWindow
}

export type PageMessageHandler = (message: PageMessage, ...args: any[]) => unknown

export interface Windows {
  /**
   * Sets the handler for the requests of pages on a channel.
   * @param once whether only the first request is answered
   */
  handle(channel: string, handler: PageMessageHandler, once?: boolean): void
  /** Sends a message to every open window. */
  broadcast(channel: string, ...payload: unknown[]): void
  /** Sends an event of a service to the windows whose pages listen to it. */
  tellPages(service: string | undefined, event: string, args: unknown[]): void
  /** Brings the launcher's window to the front; if only the game's log is open, that one. */
  requireFocus(): void
  /** HTML of the page that the user's browser shows after a sign-in. */
  getLoginSuccessHTML(): string
  /** Text for the user's browser after a sign-in that the launcher no longer waits for. */
  getOldSignInText(): string
}

export interface LauncherAppParts {
  host: DesktopHost
  shell: Shell
  builtinAppManifest: LauncherAppManifest
  env: Environment['env']
}

/** Time limit, in ms, for saving everything at the end of the launcher, and then again for `host.quit()`. */
const QUIT_TIMEOUT = 10_000

const SYSTEM_NAMES: Record<string, Platform['os']> = { win32: 'windows', darwin: 'osx' }

export abstract class LauncherApp extends EventEmitter<LauncherAppEvents> {
  readonly host: DesktopHost
  readonly shell: Shell
  readonly builtinAppManifest: LauncherAppManifest
  readonly env: Environment['env']
  readonly platform: Platform = {
    os: SYSTEM_NAMES[process.platform] ?? 'linux',
    osRelease: release(),
    arch: process.arch,
  }
  /** The launcher's own data folder: settings, accounts, logs. */
  readonly appDataPath: string
  /** Folder of the game's official launcher. */
  readonly minecraftDataPath: string

  readonly registry = new ObjectFactory((line) => this.logger.log(line))
  readonly mutex = new MutexManager()
  /** Running work on the user's files. Code that deletes, moves or replaces any of these asks here first. */
  readonly works = new WorkRegister()
  readonly logEmitter = new LogEmitter()
  readonly logger: Logger = this.getLogger('App')
  readonly protocol = new LauncherProtocolHandler()
  readonly server: Server = createLocalServer(this.protocol)
  readonly build = 0
  /** Sends HTTP requests to other servers, also those of pages. Most downloads use `kDownloadOptions` instead. */
  fetch: typeof fetch = (address, options) => fetch(address, options)
  /** Whether the main window stays hidden until something asks for focus, as in a direct launch. */
  deferredWindowOpen = false

  abstract readonly secretStorage: SecretStorage
  abstract readonly controller: Windows
  /** Port on which other programs of this machine reach the launcher. */
  abstract readonly serverPort: Promise<number>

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
    const { os } = this.platform
    this.minecraftDataPath = join(os === 'linux' ? parts.host.getPath('home') : systemAppData, os === 'osx' ? 'minecraft' : '.minecraft')
  }

  get version() {
    return this.host.version
  }

  get userAgent() {
    return `ostrel/ostrel_minecraft_launcher/${this.version}`
  }

  /** True as soon as the launcher begins to end. */
  get disposed() {
    return !!this.disposal
  }

  /** @param destination name of the log file, without its extension */
  getLogger(tag: string, destination = 'main'): Logger {
    return createLogger(this.logEmitter, tag, destination)
  }

  waitEngineReady() {
    return this.host.whenReady()
  }

  /** Adds a task for the end of the launcher, such as saving a file or stopping a thread. */
  registryDisposer(disposer: () => unknown) {
    this.disposers.push(disposer)
  }

  /** Runs all tasks from `registryDisposer` once; later calls wait for the same run. */
  async dispose() {
    this.disposal ??= Promise.allSettled(this.disposers.map(async (disposer) => disposer()))
    await this.disposal
  }

  /** Ends the launcher. Waits for running work on the user's files first, then saves everything within a time limit. */
  quit(): Promise<void> {
    return this.works.isEmpty ? this.quitNow() : this.finishWork(() => this.quitNow())
  }

  /** Like `quit`, but without waiting for work on the user's files: a system that shuts down would not wait for gigabytes to be copied. */
  quitNow(): Promise<void> {
    return (this.quitting ??= this.quitGently())
  }

  /** Closes the windows, and ends the launcher after the running work on the user's files, unless the user has opened a window meanwhile. */
  private async finishWork(leave: () => Promise<void>) {
    this.logger.log('Close the windows, and end once the files of the player are whole')
    await Promise.allSettled(this.host.getWindows().map((window) => window.close()))
    await this.works.finish()
    if (this.host.getWindows().length === 0) await leave()
  }

  private async quitGently() {
    this.logger.log('Try to gently close the app')
    // From now on, another start of the launcher must not pass its arguments to this process, which is about to end.
    this.host.refuseOtherStarts()
    const limit = new Promise((resolve) => setTimeout(resolve, QUIT_TIMEOUT))
    // When they close, pages send their last messages, such as a setting that the user has just changed.
    const closed = Promise.allSettled(this.host.getWindows().map((window) => window.close()))
    await Promise.race([closed.then(() => this.dispose()), limit])
    this.host.quit()
    setTimeout(() => this.exit(1), QUIT_TIMEOUT).unref()
  }

  /** Ends the process at once, without saving anything. */
  exit(code?: number) {
    this.host.exit(code ?? 0)
  }

  relaunch(args: string[]): Promise<void> {
    if (!this.works.isEmpty) return this.finishWork(() => this.relaunch(args))
    this.host.relaunch(args)
    return this.quitNow()
  }
}
