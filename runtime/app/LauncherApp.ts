import { EventEmitter } from 'node:events'
import type { Server } from 'node:http'
import { release } from 'node:os'
import { join } from 'node:path'
import type { DesktopHost } from '#host/DesktopHost'
import { createPromiseSignal } from '#shared/util/promiseSignal'
import type { LauncherAppManager } from '../apps/LauncherAppManager.ts'
import type { LauncherAppManifest } from '../apps/LauncherAppManifest.ts'
import { createLogger, type LogEmitter, type Logger } from '../logs/Logger.ts'
import type { LauncherProtocolHandler } from '../protocol/LauncherProtocolHandler.ts'
import { LauncherAppKey } from '../registry/keys.ts'
import { ObjectFactory } from '../registry/ObjectFactory.ts'
import type { SecretStorage } from '../secrets/SecretStorage.ts'
import { MutexManager } from '../services/MutexManager.ts'
import type { LauncherAppUpdater } from '../update/LauncherAppUpdater.ts'
import type { LauncherAppController } from '../windows/LauncherAppController.ts'
import type { Shell } from './Shell.ts'

export const LAUNCHER_NAME = 'tarq'

/** What the parts of the main process tell each other beyond their services. */
export interface LauncherAppEvents {
  /** The last window has closed. */
  'window-all-closed': []
  /** The program was started again, not with an address of its own scheme. */
  'second-instance': [args: string[]]
  /** The main window starts to load its page. */
  'app-booted': [manifest: LauncherAppManifest]
  /** A service method that a window called has ended. */
  'service-call-end': [service: string, method: string, duration: number, success: boolean]
  /** A state that is made on demand is ready. */
  'service-state-init': [id: string]
  'download-cdn': [kind: string, file: string]
}

export interface Platform {
  os: 'windows' | 'osx' | 'linux'
  osRelease: string
  arch: string
}

/** A function of the application object, called once while it is built, that adds one feature. */
export type LauncherAppPlugin = (app: LauncherApp, manifest: LauncherAppManifest) => unknown

/** What an application object is built from. */
export interface LauncherAppParts {
  host: DesktopHost
  shell: Shell
  secretStorage: SecretStorage
  builtinAppManifest: LauncherAppManifest
  env: 'appimage' | 'appx' | 'raw'
  plugins: LauncherAppPlugin[]
  createController(app: LauncherApp): LauncherAppController
  createUpdater(app: LauncherApp): LauncherAppUpdater
}

/** The root of the main process. It runs the plugins once while it is built; `start` opens the first window. */
export class LauncherApp extends EventEmitter<LauncherAppEvents> {
  readonly host: DesktopHost
  readonly shell: Shell
  readonly secretStorage: SecretStorage
  readonly builtinAppManifest: LauncherAppManifest
  readonly env: LauncherAppParts['env']
  readonly platform: Platform
  /** The launcher's own data folder: settings, accounts, logs. */
  readonly appDataPath: string
  /** The folder that the game's own launcher uses. */
  readonly minecraftDataPath: string

  readonly registry = new ObjectFactory()
  readonly mutex = new MutexManager()
  readonly logEmitter: LogEmitter = new EventEmitter()
  readonly logger: Logger = this.getLogger('App')
  readonly controller: LauncherAppController
  readonly updater: LauncherAppUpdater
  readonly launcherAppManager: LauncherAppManager
  readonly protocol: LauncherProtocolHandler
  readonly server: Server
  /** The port on which other programs of this machine reach the launcher. */
  readonly serverPort: Promise<number>
  readonly build = 0
  /** Whether the main window stays hidden until something asks for focus, as in a direct launch. */
  deferredWindowOpen = false

  private gamePath = ''
  private readonly isBootstrapSignal = createPromiseSignal<boolean>()
  private readonly disposers: (() => Promise<unknown> | void)[] = []
}
