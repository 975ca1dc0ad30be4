/*
 * Offers the launcher's general functions to its pages: facts about the machine, folders,
 * addresses, updates, reports, and the move of the game data. Most methods pass a call on to the
 * app or to an object from its registry, which they look up at the time of the call. The update
 * methods build on each other through the settings: a check stores the info and a status, a
 * download needs that info and raises the status to `ready`, and the installation runs only then.
 * A move is merely checked here and then handed to a new start of the launcher.
 */
import { createReadStream } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { arch, freemem, platform, release, totalmem, type, version } from 'node:os'
import { join } from 'node:path'
import { MigrationException } from '#shared/exceptions/Exception'
import type { BaseServiceEvents, BaseServiceMethods, Environment } from '#shared/services/BaseService'
import { BaseServiceKey, LaunchServiceKey } from '#shared/services/keys'
import type { LauncherApp } from '../core/LauncherApp.ts'
import { kLogRoot } from '../core/logs/keys.ts'
import { kClientToken } from '../core/registry/clientToken.ts'
import { Inject } from '../core/registry/Inject.ts'
import { kGameDataPath, kSettings, LauncherAppKey } from '../core/registry/keys.ts'
import { AbstractService } from '../core/services/AbstractService.ts'
import { ExposeServiceKey } from '../core/services/ExposeServiceKey.ts'
import { kFindService } from '../core/services/findService.ts'
import { Singleton } from '../core/services/Singleton.ts'
import { kTaskExecutor, type SubmitTask } from '../core/tasks/keys.ts'
import { ZipTask } from '../core/tasks/ZipTask.ts'
import { isInside } from '../files/resolveInside.ts'
import { validateDirectory } from '../files/validateDirectory.ts'
import { kGFW } from '../network/GFW.ts'
import { kNetworkInterface } from '../network/keys.ts'
import {
  APP_INSIGHT_KEY,
  COMMUNITIES,
  CURSEFORGE_API_KEY,
  DISCORD_APPLICATION_ID,
  DOWNLOAD_PAGE,
  FEEDBACK_API,
  MODRINTH_CLIENT_ID,
  MODRINTH_CLIENT_SECRET,
  RESOURCE_TELEMETRY_CLIENT_STRING,
  TRANSLATION_API,
  UPDATE_BASE_URL,
} from '../network/services.ts'
import { findMigrationCandidates } from './setup/handleMigrateRoot.ts'
import { readRoot } from './setup/rootFile.ts'
import { kUpdater, type LauncherAppUpdater } from './update/LauncherAppUpdater.ts'

@ExposeServiceKey(BaseServiceKey)
export class BaseService extends AbstractService implements BaseServiceMethods {
  constructor(
    @Inject(LauncherAppKey) app: LauncherApp,
    @Inject(kTaskExecutor) private readonly submit: SubmitTask,
    @Inject(kUpdater) private readonly updater: LauncherAppUpdater,
  ) {
    super(app)
  }

  getSettings() {
    return this.app.registry.get(kSettings)
  }

  async getEnvironment(): Promise<Environment> {
    const { platform, env, version, build } = this.app
    const { inside: gfw } = await this.app.registry.get(kGFW)
    // Pages learn only whether a key is set, not its value. The telemetry flag needs one of its
    // two keys, the Modrinth sign-in both.
    const keys = {
      curseforge: !!CURSEFORGE_API_KEY,
      modrinthSignIn: !!(MODRINTH_CLIENT_ID && MODRINTH_CLIENT_SECRET),
      updates: !!UPDATE_BASE_URL,
      downloadPage: !!DOWNLOAD_PAGE,
      telemetry: !!(APP_INSIGHT_KEY || RESOURCE_TELEMETRY_CLIENT_STRING),
      discord: !!DISCORD_APPLICATION_ID,
    }
    const services = { feedback: FEEDBACK_API, translation: TRANSLATION_API, communities: COMMUNITIES }
    return { ...platform, env, version, build, gfw, keys, services }
  }

  getSessionId() {
    return this.app.registry.get(kClientToken)
  }

  /**
   * Both numbers are in bytes, as Node reports them.
   */
  async getMemoryStatus() {
    return { total: totalmem(), free: freemem() }
  }

  async getDesktopDirectory() {
    return this.app.host.findUserFolder('desktop')
  }

  async getGameDataDirectory() {
    // `kGameDataPath` is only registered while the folder exists, but pages show its path even when it is missing.
    return readRoot(this.app).catch(async () => (await this.app.registry.get(kGameDataPath))())
  }

  async showItemInDirectory(path: string) {
    this.app.shell.showItemInFolder(path)
  }

  openDirectory(path: string) {
    return this.app.shell.openDirectory(path)
  }

  /**
   * Returns false without doing anything on systems other than Windows.
   */
  async makeDesktopShortcut() {
    if (this.app.platform.os !== 'windows') return false
    const { host, shell } = this.app
    return shell.createShortcut(join(await host.findUserFolder('desktop'), 'Ostrel.lnk'), {})
  }

  // Two checks of the same missing folder at once would disturb each other, and report that it cannot be created.
  @Singleton((path) => path)
  async validateDataDictionary(path: string) {
    return validateDirectory(this.app.platform, path)
  }

  /**
   * Returns a code for the first problem found, or undefined if the game data can move there. With
   * the data in `/games` and a candidate `versions`, `/games/versions/new` is `bad`. If the
   * current root cannot be read, it becomes an empty string and this first check is skipped.
   */
  async findMoveProblem(destination: string) {
    const root = await readRoot(this.app).catch(() => '')
    // A folder cannot move into itself.
    if (root && (await findMigrationCandidates(root)).some((name) => isInside(join(root, name), destination))) return 'bad'
    // Goes through the shared check, so a page that validates the same path at this moment does
    // not disturb it.
    const problem = await this.validateDataDictionary(destination)
    // A former game data folder may be used again only if it holds no games.
    return problem ?? ((await findMigrationCandidates(destination)).length > 0 ? 'exists' : undefined)
  }

  /**
   * Refuses with an exception whose `code` tells the reason: running games first, then running
   * work, then the folder itself. Only after all three does the launcher restart, and nothing has
   * been moved by then.
   */
  async migrate({ destination }: { destination: string }) {
    const findService = await this.app.registry.get(kFindService)
    const games = await (await findService(LaunchServiceKey)).getGameProcesses()
    // A running game would save its world into the old folder, where the launcher no longer looks for it.
    if (games.length > 0) throw new MigrationException({ type: 'migrationInvalidDestiantion', code: 'gameRuns', destination })
    // Work such as a copy may still use files in the old folder, and the restart would cut it off.
    if (!this.app.works.isEmpty) throw new MigrationException({ type: 'migrationInvalidDestiantion', code: 'workRuns', destination })

    const code = await this.findMoveProblem(destination)
    if (code) throw new MigrationException({ type: 'migrationInvalidDestiantion', code, destination })

    // The arguments of this start are not passed on, as they may ask for a launch.
    await this.app.relaunch(['--migrate', destination])
  }

  async getNetworkStatus() {
    return (await this.app.registry.get(kNetworkInterface)).getDownloadAgentStatus()
  }

  async destroyPool(origin: string) {
    await (await this.app.registry.get(kNetworkInterface)).destroyPool(origin)
  }

  /**
   * Listeners hear of each address before any route is asked, even if none answers. The result is
   * true only for a status from 200 to 299.
   */
  async handleUrl(url: string) {
    this.emit('url-drop' satisfies keyof BaseServiceEvents, url)
    const { status } = await this.app.protocol.handle({ url })
    return status >= 200 && status < 300
  }

  /**
   * Calls during a running check share its result, so the updater is not asked twice.
   */
  @Singleton()
  async checkUpdate() {
    const settings = await this.getSettings()
    this.log('Check update')
    try {
      const info = await this.submit(this.updater.checkUpdateTask())
      // If this version was downloaded before, it is ready to be installed.
      const found = settings.updateStatus === 'ready' && settings.updateInfo?.name === info.name ? 'ready' : 'pending'
      // This must follow the comparison above, which needs the name of the earlier update. If 2.0
      // is ready and the check finds 2.0, it stays `ready`; if it finds 2.1, the status returns to
      // `pending`.
      settings.updateInfoSet(info)
      settings.updateStatusSet(info.newUpdate ? found : 'none')
    } catch (error) {
      // Errors with a more specific name pass unchanged. For a plain one, a lack of update sources
      // ends the check quietly, with info and status as they were; others are renamed so that they
      // can be told apart.
      if (error instanceof Error && error.name === 'Error') {
        if (error.message === 'No update info found') return
        error.name = 'CheckUpdateError'
      }
      throw error
    }
  }

  /**
   * Needs the info of an earlier check and throws without it. If the download fails, the status
   * stays as it was, because it is set only after the task has ended.
   */
  @Singleton()
  async downloadUpdate() {
    const settings = await this.getSettings()
    const { updateInfo } = settings
    if (!updateInfo) throw new Error("Cannot download update if we don't check the version update!")
    this.log(`Start to download update: ${updateInfo.name} operation=${updateInfo.operation}`)
    await this.submit(this.updater.downloadUpdateTask(updateInfo).setName('downloadUpdate'))
    // The launcher cannot install a manual update.
    if (updateInfo.operation !== 'manual') settings.updateStatusSet('ready')
  }

  /**
   * The assertion comes first, so work in progress is noticed even when there is no update to
   * install. Without a ready update, the call only logs a warning.
   */
  @Singleton()
  async quitAndInstall() {
    this.app.works.assertEmpty()
    const { updateStatus, updateInfo } = await this.getSettings()
    if (updateStatus === 'ready' && updateInfo) await this.updater.installUpdateAndQuit(updateInfo)
    else this.warn('There is no update available!')
  }

  /**
   * Writes a zip with the files directly in the log folder, without its subfolders, and with
   * `device.json`, which holds the session id and facts about the system.
   */
  async reportItNow({ destination }: { destination: string }) {
    const logRoot = await this.app.registry.get(kLogRoot)
    const device = {
      sessionId: await this.getSessionId(),
      platform: platform(),
      arch: arch(),
      version: version(),
      release: release(),
      type: type(),
    }
    const task = new ZipTask(destination)
    for (const entry of await readdir(logRoot, { withFileTypes: true })) {
      // Log files are added as streams, as they grow while they are read.
      if (entry.isFile()) task.addReadStream(createReadStream(join(logRoot, entry.name)), `logs/${entry.name}`)
    }
    task.addBuffer(Buffer.from(JSON.stringify(device)), 'device.json')
    // The archive must be complete before the file manager shows it; if writing fails, nothing is
    // shown.
    await task.startAndWait()
    this.app.shell.showItemInFolder(destination)
  }

  quit() {
    return this.app.quit()
  }

  async exit(code?: number) {
    this.app.exit(code)
  }
}
