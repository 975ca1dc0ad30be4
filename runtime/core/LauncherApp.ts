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

/** What the parts of the main process tell each other beyond their services. */
interface LauncherAppEvents {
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

/** A request of a page, with the window that shows it. */
interface PageMessage {
  sender: DesktopWindow
}

export type PageMessageHandler = (message: PageMessage, ...args: any[]) => unknown

/** What every part may do with the windows. */
export interface Windows {
  /**
   * Answers the requests of pages on a channel.
   * @param once whether only the first request is answered
   */
  handle(channel: string, handler: PageMessageHandler, once?: boolean): void
  /** Pushes a message to every open window. */
  broadcast(channel: string, ...payload: unknown[]): void
  /** Pushes an event of a service to the windows whose pages listen to it. */
  tellPages(service: string | undefined, event: string, args: unknown[]): void
  /** Brings the launcher forward, if only with the game's log. */
  requireFocus(): void
  /** The page that the user's browser shows after a sign-in. */
  getLoginSuccessHTML(): string
  /** What it says when the user has signed in on a page for which nobody waits any more. */
  getOldSignInText(): string
}

/** What an application object is built from. */
export interface LauncherAppParts {
  host: DesktopHost
  shell: Shell
  builtinAppManifest: LauncherAppManifest
  env: Environment['env']
}

/** How long the end of the program may take: for saving what is open, and again for the desktop to let go. */
const QUIT_TIMEOUT = 10_000

const SYSTEM_NAMES: Record<string, Platform['os']> = { win32: 'windows', darwin: 'osx' }

/** The root of the main process: what every part of it is handed. */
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
  /** The folder that the game's own launcher uses. */
  readonly minecraftDataPath: string

  readonly registry = new ObjectFactory()
  readonly mutex = new MutexManager()
  /** What is being done to the player's files. Who deletes, moves or replaces any of them asks it first. */
  readonly works = new WorkRegister()
  readonly logEmitter = new LogEmitter()
  readonly logger: Logger = this.getLogger('App')
  readonly protocol = new LauncherProtocolHandler()
  readonly server: Server = createLocalServer(this.protocol)
  readonly build = 0
  /** Requests to outside addresses that are not downloads. */
  fetch: typeof fetch = (address, options) => fetch(address, options)
  /** Whether the main window stays hidden until something asks for focus, as in a direct launch. */
  deferredWindowOpen = false

  abstract readonly secretStorage: SecretStorage
  abstract readonly controller: Windows
  /** The port on which other programs of this machine reach the launcher. */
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

  /** Whether the program has begun to end. */
  get disposed() {
    return !!this.disposal
  }

  /** @param destination the log file, without its ending */
  getLogger(tag: string, destination = 'main'): Logger {
    return createLogger(this.logEmitter, tag, destination)
  }

  waitEngineReady() {
    return this.host.whenReady()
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

  /** Ends the program once everything is saved, or after the time limit. What works on the player's files comes to its end first. */
  quit(): Promise<void> {
    return this.works.isEmpty ? this.quitNow() : this.finishWork(() => this.quitNow())
  }

  /** As `quit`, for a system that would not wait for gigabytes to be copied. */
  quitNow(): Promise<void> {
    return (this.quitting ??= this.quitGently())
  }

  /** Nobody has to look on. Who opens a window meanwhile wants to go on. */
  private async finishWork(leave: () => Promise<void>) {
    this.logger.log('Close the windows, and end once the files of the player are whole')
    await Promise.allSettled(this.host.getWindows().map((window) => window.close()))
    await this.works.finish()
    if (this.host.getWindows().length === 0) await leave()
  }

  private async quitGently() {
    this.logger.log('Try to gently close the app')
    // Nothing here would come of it any more.
    this.host.refuseOtherStarts()
    const limit = new Promise((resolve) => setTimeout(resolve, QUIT_TIMEOUT))
    // Pages say their last when they close, such as what the user has changed just then.
    const closed = Promise.allSettled(this.host.getWindows().map((window) => window.close()))
    await Promise.race([closed.then(() => this.dispose()), limit])
    this.host.quit()
    setTimeout(() => this.exit(1), QUIT_TIMEOUT).unref()
  }

  /** Ends the program at once; nothing is saved. */
  exit(code?: number) {
    this.host.exit(code ?? 0)
  }

  /** Quits and starts the program again with these arguments. */
  relaunch(args: string[]): Promise<void> {
    if (!this.works.isEmpty) return this.finishWork(() => this.relaunch(args))
    this.host.relaunch(args)
    return this.quitNow()
  }
}
