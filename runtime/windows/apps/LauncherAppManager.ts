/*
 * Keeps third-party launcher pages as records in folders below `root`, with the chosen default in
 * `apps.json` beside them. Requests come from two sides: pages use the channels registered in the
 * constructor, and `tarq` links have to pass `isTrusted` first. Starting an app takes both through
 * `bootAppByUrl`, which fetches the page's manifest, stores the record, saves the default and has
 * the controller replace the main window. The built-in app is recognised by its URL and is neither
 * installed nor removed.
 */
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { LauncherAppManifest } from '#shared/apps/LauncherAppManifest'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import type { Logger } from '../../core/logs/Logger.ts'
import { removeFolder } from '../../files/removeFolder.ts'
import { replaceFile } from '../../files/replaceFile.ts'
import { tryReadJson } from '../../files/tryReadJson.ts'
import type { LauncherAppController } from '../LauncherAppController.ts'
import { getAppRoot, getAppsFolder } from './appFolders.ts'
import { createAppRecord, readAppRecord, writeAppRecord, type WebManifest } from './appRecord.ts'
import { findManifestLink } from './findManifestLink.ts'
import { findShortcutFolders, removeShortcuts, writeShortcut } from './shortcuts.ts'

/** Installs, starts and removes launcher apps, which are web pages that replace the built-in pages. */
export class LauncherAppManager {
  readonly root: string
  private readonly logger: Logger

  constructor(
    private readonly app: LauncherApp,
    private readonly controller: LauncherAppController,
  ) {
    this.root = getAppsFolder(app)
    this.logger = app.getLogger('LauncherAppManager')

    controller.handle('get-installed-apps', () => this.getInstalledApps())
    // Only the URL is passed on, so an app that a page installs through this channel gets no
    // shortcuts.
    controller.handle('install-app', (_message, url) => this.installApp(url))
    controller.handle('uninstall-app', (_message, url) => this.uninstallApp(url))
    controller.handle('get-app-info', (_message, url) => this.getAppInfo(url))
    controller.handle('get-default-app', () => this.getDefaultApp())
    controller.handle('launch-app', (_message, url) => this.bootAppByUrl(url))
    controller.handle('create-app-shortcut', (_message, url) => this.createShortcut(url))

    app.protocol.registerHandler('tarq', ({ request, response }) => {
      const url = request.url.searchParams.get('url')
      if (request.url.host !== 'launcher' || request.url.pathname !== '/app' || !url) return
      this.logger.log(`Boot app from app url ${url}!`)
      // Not awaited: the link is answered with 200 while the question to the user may still be
      // open.
      void this.bootAppFromLink(url)
      response.status = 200
    })
  }

  async getDefaultApp(): Promise<string> {
    const choice = await tryReadJson(join(this.root, 'apps.json'))
    return choice?.default || this.app.builtinAppManifest.url
  }

  private async setDefaultApp(url: string) {
    await replaceFile(join(this.root, 'apps.json'), JSON.stringify({ default: url }))
  }

  async getInstalledApps(): Promise<LauncherAppManifest[]> {
    const apps: LauncherAppManifest[] = []
    // Before the first install there may be no folder, which counts as no apps. `apps.json` is
    // listed here too and drops out because it yields no record.
    for (const folder of await readdir(this.root).catch(() => [])) {
      const app = await readAppRecord(join(this.root, folder))
      if (app) apps.push(app)
    }
    this.logger.log(`Load ${apps.length} third-party apps`)
    return [this.app.builtinAppManifest, ...apps]
  }

  async tryGetInstalledApp(url: string): Promise<LauncherAppManifest | undefined> {
    return this.isBuiltin(url) ? this.app.builtinAppManifest : readAppRecord(getAppRoot(this.app, url))
  }

  async getInstalledApp(url: string): Promise<LauncherAppManifest> {
    const app = await this.tryGetInstalledApp(url)
    if (!app) throw new Error(`Cannot find the app with url: ${url}`)
    return app
  }

  async getAppInfo(url: string): Promise<WebManifest> {
    if (this.isBuiltin(url)) return { ...this.app.builtinAppManifest }
    // Other URLs have no origin, by which the launcher distinguishes the app's pages from others.
    if (!/^https?:/.test(new URL(url).protocol)) throw new SyntaxError('NonHTML')
    const page = await this.app.fetch(url)
    // The header can carry more than the type, as in `text/html; charset=utf-8`. A missing header
    // is refused as well.
    if (!page.headers.get('content-type')?.startsWith('text/html')) throw new SyntaxError('NonHTML')
    const link = findManifestLink(await page.text())
    if (!link) throw new SyntaxError('InvalidHTML')
    // The link may be relative to the page: `manifest.json` on a page at `/ui/` leads to
    // `/ui/manifest.json`.
    const manifest = await this.app.fetch(new URL(link, url).href)
    return manifest.json()
  }

  async installApp(url: string, options: { createDesktopShortcut?: boolean; createStartMenuShortcut?: boolean } = {}): Promise<LauncherAppManifest> {
    this.logger.log(`Try to install app ${url}`)
    if (this.isBuiltin(url)) {
      this.logger.log(`Skip to install default app ${url}`)
      return this.app.builtinAppManifest
    }
    // Comes after the check for the built-in app, which can thus be started on other systems too.
    if (this.app.platform.os !== 'windows') throw new Error('Other launcher pages can be installed on Windows only')

    // The page is read before anything is written, so a page that is refused leaves no record. If
    // the app was installed before, its record is written again from the current manifest.
    const app = createAppRecord(url, await this.getAppInfo(url))
    await writeAppRecord(getAppRoot(this.app, url), app)
    const { desktop, startMenu } = await findShortcutFolders(this.app)
    if (options.createDesktopShortcut) void writeShortcut(desktop, app)
    if (options.createStartMenuShortcut) void writeShortcut(startMenu, app)
    return app
  }

  async uninstallApp(url: string) {
    this.logger.log(`Try to uninstall app ${url}`)
    if (this.isBuiltin(url)) {
      this.logger.log(`Skip to uninstall default app ${url}`)
      return
    }
    if (this.app.platform.os === 'windows') {
      // The record is needed to find the shortcuts, so it is read before the folder is removed. If
      // reading it fails, the app is still removed, but its shortcuts stay.
      const app = await this.tryGetInstalledApp(url).catch(() => undefined)
      if (app) await Promise.all(Object.values(await findShortcutFolders(this.app)).map((folder) => removeShortcuts(folder, app)))
    }
    await removeFolder(getAppRoot(this.app, url))
    // Otherwise `apps.json` would still name the removed app.
    if ((await this.getDefaultApp()) === url) await this.setDefaultApp(this.app.builtinAppManifest.url)
  }

  /** Shows a launcher app in the main window, now and after every start. */
  async bootAppByUrl(url: string) {
    const app = await this.installApp(url)
    // Saved only after the install has succeeded, so a page that fails to install does not become
    // the default.
    await this.setDefaultApp(url)
    await this.controller.activate(app)
  }

  private async bootAppFromLink(url: string) {
    if (await this.isTrusted(url)) await this.bootAppByUrl(url)
  }

  /** Whether a launcher app from a link may be installed. Asks the user, unless the app is installed already. */
  async isTrusted(url: string): Promise<boolean> {
    const installed = await this.tryGetInstalledApp(url)
    // The folder name leaves out parts of the URL, such as the scheme, so a record found there may
    // belong to another address. The URL in the record decides.
    if (installed?.url === url) return true
    // Launcher apps can only be installed on Windows, so there is nothing to ask.
    if (this.app.platform.os !== 'windows') return false
    const { t } = this.controller.i18n
    const { response } = await this.app.host.dialogs.showQuestion(
      {
        title: t('installApp.title'),
        message: t('installApp.message', { url: new URL(url).href }),
        buttons: [t('installApp.cancel'), t('installApp.yes')],
      },
      this.controller.mainWin,
    )
    // The answer is the index of the button: 0 cancels and 1 accepts. Any other value counts as a
    // refusal.
    return response === 1
  }

  async createShortcut(url: string) {
    if (this.app.platform.os !== 'windows') return
    this.logger.log(`Try to create shortcut to app ${url}`)
    if (this.isBuiltin(url)) {
      this.logger.log(`Skip to create shortcut builtin app ${url}`)
      return
    }
    // Throws if the app is not installed, whereas other systems and the built-in app are skipped
    // without an error.
    const app = await this.getInstalledApp(url)
    for (const folder of Object.values(await findShortcutFolders(this.app))) void writeShortcut(folder, app)
  }

  private isBuiltin(url: string) {
    // Compared as plain text: the same address with a query added counts as another app.
    return url === this.app.builtinAppManifest.url
  }
}
