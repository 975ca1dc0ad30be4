import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { LauncherAppManifest } from '#shared/apps/LauncherAppManifest'
import { createPromiseSignal } from '#shared/util/promiseSignal'
import { LauncherApp, type LauncherAppParts, type LauncherAppPlugin } from '../core/LauncherApp.ts'
import { LAUNCHER_NAME } from '../core/launcherName.ts'
import { listen } from '../core/protocol/localServer.ts'
import { kGameDataPath, kSettings, kTempDataPath, LauncherAppKey } from '../core/registry/keys.ts'
import type { SecretStorage } from '../core/secrets/SecretStorage.ts'
import { makeFolder } from '../files/makeFolder.ts'
import { handleOnlyNotFound } from '../files/presence.ts'
import { validateDirectory } from '../files/validateDirectory.ts'
import { LauncherAppManager } from '../windows/apps/LauncherAppManager.ts'
import type { LauncherAppController } from '../windows/LauncherAppController.ts'
import { repointShortcutIcons } from '../game/launch/shortcuts/repointShortcutIcons.ts'
import { findGameDataFolder } from './setup/findGameDataFolder.ts'
import { rememberGames, updateStoredPaths } from './setup/knownGames.ts'
import { getUrlFromArguments } from './startupUrl.ts'

/** Parts of the launcher that tests replace. */
interface DesktopLauncherAppParts extends LauncherAppParts {
  plugins: LauncherAppPlugin[]
  createSecretStorage(app: LauncherApp): SecretStorage
  createController(app: LauncherApp): LauncherAppController
}

/** Delay before the launcher registers as the handler of its links, in ms. Doing it earlier would slow down the first page. */
const SCHEME_DELAY = 3000

/** The main process of the launcher. The constructor runs all plugins, and `start` opens the first window. */
export class DesktopLauncherApp extends LauncherApp {
  readonly secretStorage: SecretStorage
  readonly controller: LauncherAppController
  readonly serverPort: Promise<number>
  private readonly launcherAppManager: LauncherAppManager

  private gamePath = ''
  private readonly isFirstStart = createPromiseSignal<boolean>()

  constructor(parts: DesktopLauncherAppParts) {
    super(parts)
    this.registry.register(LauncherAppKey, this)
    this.secretStorage = parts.createSecretStorage(this)
    this.controller = parts.createController(this)
    this.launcherAppManager = new LauncherAppManager(this, this.controller)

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

  async start() {
    await Promise.all([this.setup(), this.waitEngineReady().then(() => this.onEngineReady())])
  }

  /** Prepares everything that needs no window, above all the data folders. */
  private async setup() {
    this.host.on('window-all-closed', () => this.emit('window-all-closed'))
    this.host.on('open-url', (url) => this.openLink(url))
    this.host.on('second-instance', (args) => {
      const last = args.at(-1)
      if (last?.startsWith(`${LAUNCHER_NAME}://`)) this.openLink(last)
      else this.emit('second-instance', [process.execPath, ...args])
    })
    // The system sends these signals when the user presses Ctrl+C, closes the terminal or logs out.
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => this.quitNow())

    this.logger.log(`Boot from ${this.appDataPath}`)
    await makeFolder(this.appDataPath)
    const gamePath = await findGameDataFolder(this, this.controller, this.isFirstStart)
    const before = await updateStoredPaths(this, gamePath).catch((error) => void this.logger.warn('Fail to repair the links', error))
    if (before)
      this.host
        .findUserFolder('desktop')
        .then((desktop) => repointShortcutIcons(desktop, before, gamePath))
        .catch(this.logger.error)
    try {
      await this.registerGamePath(gamePath)
      rememberGames(this, gamePath).catch(this.logger.error)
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
    await makeFolder(path)
    this.gamePath = path
    // Reads `gamePath` at each call, as it may change later, but a key can be registered only once.
    this.registry.register(kGameDataPath, (...parts) => join(this.gamePath, ...parts))
    await makeFolder(join(path, 'temp'))
    this.registry.register(kTempDataPath, (...parts) => join(this.gamePath, 'temp', ...parts))
  }

  private async reportInvalidGamePath(path: string) {
    const problem = await validateDirectory(this.platform, path)
    // "exists" is no problem here: the folder in use contains files, but maybe no installed game yet.
    if (problem && problem !== 'exists') (await this.registry.get(kSettings)).invalidGameDataPathSet(problem)
  }

  /** Opens the main window when the game data folder is known, or when this is the first start. */
  private async onEngineReady() {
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
      // A link on a web page can start the launcher with any URL, so the user has to confirm that the launcher may use it.
      if (!(await this.launcherAppManager.isTrusted(url))) return this.builtinAppManifest
      return await this.launcherAppManager.installApp(url)
    } catch (error) {
      this.logger.warn('Fail to use start up url:')
      this.logger.error(error as Error)
      return this.builtinAppManifest
    }
  }

  /** URL of the launcher page from the command line, or else the user's default. */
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

  /** Handles a link that the user has opened in another program. */
  private openLink(url: string) {
    void this.controller.showMainWindow()
    this.protocol.handle({ url }).catch(this.logger.error)
  }
}
