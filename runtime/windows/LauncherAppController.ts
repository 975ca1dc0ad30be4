import { once } from 'node:events'
import { Mutex } from 'async-mutex'
import type { ConsoleMessage, DesktopWindow, Tray, WindowOpenRequest, WindowOptions } from '#host/DesktopHost'
import type { LauncherAppManifest } from '#shared/apps/LauncherAppManifest'
import type { LauncherApp, PageMessageHandler, Windows } from '../core/LauncherApp.ts'
import type { Logger } from '../core/logs/Logger.ts'
import { kGameDataPath, kSettings } from '../core/registry/keys.ts'
import { createI18n } from './createI18n.ts'
import { createWindowTracker, getLength } from './createWindowTracker.ts'
import { getInternalPageUrl } from './internalPages.ts'
import { getLoginSuccessHTML } from './loginSuccessPage.ts'
import { definedLocales } from './messages.ts'
import { isExternalAddress, isLauncherPage, parseWindowFeatures } from './pageRules.ts'

/** Adds a feature to the windows. Called once, before the first window opens. */
export type ControllerPlugin = (this: LauncherAppController) => unknown

/** Opens and closes the launcher's windows, and passes messages between them and the main process. */
export class LauncherAppController implements Windows {
  mainWin?: DesktopWindow
  loggerWin?: DesktopWindow
  multiplayerWin?: DesktopWindow
  /** Window in which the user installs launcher apps, which are web pages that replace the built-in ones. */
  browserRef?: DesktopWindow
  migrationRef?: DesktopWindow
  tray?: Tray

  /** Launcher app that the main window shows, or has shown last. */
  activatedManifest?: LauncherAppManifest
  hasRunningGames = false
  /** Old and new path of the game data after a move. Passed to the next main window. */
  migrated?: { from: string; to: string }

  readonly i18n = createI18n(definedLocales, 'en')
  readonly logger: Logger

  private readonly handlers = new Map<string, PageMessageHandler>()
  /** Events that the page in each window listens to. Others are not sent: some are frequent, and each costs time in a window. */
  private readonly followed = new WeakMap<DesktopWindow, Set<string>>()
  /** Prevents two calls at once from opening two main windows. */
  private readonly mainWindowLock = new Mutex()
  /** Whether the user closed the main window while the launcher had to run on (`parking`). The window then counts as hidden. */
  private mainWinParked = false
  /** Whether the user has not chosen a folder for the games yet. Every main window then asks for it. */
  private isFirstStart = false
  /** Whether the main window is being replaced, or opens after the window that shows the move of the game data. */
  private isBetweenWindows = false
  /** Whether the game data is being moved, or the window with the error of a failed move is still open. */
  private isMoving = false
  private monitorOpening?: Promise<void>
  private multiplayerOpening?: Promise<void>

  constructor(
    readonly app: LauncherApp,
    plugins: ControllerPlugin[],
  ) {
    this.logger = app.getLogger('Controller')
    for (const plugin of plugins) plugin.call(this)
    this.handle('follow-event', ({ sender }, service: string, event: string) => void this.getFollowed(sender).add(`${service} ${event}`))
    this.handle('forget-event', ({ sender }, service: string, event: string) => void this.getFollowed(sender).delete(`${service} ${event}`))
    this.handle('open-main-window', () => this.showMainWindow())
    this.handle('open-multiplayer-window', () => this.showMultiplayerWindow())

    app.on('window-all-closed', () => {
      if (!this.parking && app.platform.os !== 'osx') void app.quit()
    })
    app.on('second-instance', () => void this.showMainWindow())
  }

  /** Whether the launcher runs on without a window: while the main window is replaced, and while a game runs. */
  get parking() {
    return this.isBetweenWindows || this.hasRunningGames
  }

  /** Window that represents the launcher on the taskbar. */
  get activeWindow() {
    return this.mainWin ?? this.getLoggerWindow()
  }

  handle(channel: string, handler: PageMessageHandler, once = false) {
    this.handlers.set(channel, (message, ...args) => {
      if (once) this.handlers.delete(channel)
      return handler(message, ...args)
    })
  }

  broadcast(channel: string, ...payload: unknown[]) {
    this.send(this.app.host.getWindows(), channel, ...payload)
  }

  tellPages(service: string | undefined, event: string, args: unknown[]) {
    const windows = this.app.host.getWindows().filter((window) => this.followed.get(window)?.has(`${service} ${event}`))
    this.send(windows, 'service-event', { service, event, args })
  }

  private getFollowed(window: DesktopWindow): Set<string> {
    const known = this.followed.get(window)
    if (known) return known
    const events = new Set<string>()
    this.followed.set(window, events)
    window.on('page-started', () => events.clear())
    return events
  }

  private send(windows: DesktopWindow[], channel: string, ...payload: unknown[]) {
    for (const window of windows) {
      try {
        window.send(channel, ...payload)
      } catch (error) {
        this.logger.warn(`Drop message to ${channel} to ${window.title} as`, error)
      }
    }
  }

  /** Replaces the main window with one that shows the given launcher app. */
  activate(manifest: LauncherAppManifest, isBootstrap = false): Promise<void> {
    this.isFirstStart = isBootstrap
    if (isBootstrap) {
      void this.app.registry.get(kGameDataPath).then(() => (this.isFirstStart = false))
      // The theme is set before the window opens. Otherwise, the user would see its colours change.
      void this.app.registry.get(kSettings).then((settings) => settings.themeSet('system'))
    }
    return this.mainWindowLock.runExclusive(() => this.replaceMainWindow(manifest))
  }

  /** Opens a new main window if it was closed. */
  showMainWindow(): Promise<void> {
    return this.mainWindowLock.runExclusive(async () => {
      // The user has asked for the window, so it is shown even if this start was to keep it hidden.
      this.app.deferredWindowOpen = false
      if (this.mainWin) {
        if (this.mainWin.isMinimized()) await this.mainWin.restore()
        await this.mainWin.show()
      } else if (this.activatedManifest) {
        await this.replaceMainWindow(this.activatedManifest)
      } else if (this.isMoving) {
        // Moving the game data can take long. If the user has closed the window with the progress, the launcher would seem to be broken.
        await this.showMigrationWindow()
      }
    })
  }

  /** Whether the main window is hidden, or was closed in a way that counts as hidden. */
  get isMainWindowHidden() {
    return this.mainWin ? !this.mainWin.isVisible() : this.mainWinParked
  }

  /** Brings the launcher to the front, or only the window with the game's log if the main window is closed. */
  requireFocus() {
    const logger = this.getLoggerWindow()
    if (logger && !this.mainWin && !this.mainWinParked) void logger.focus()
    else void this.showMainWindow()
  }

  private async replaceMainWindow(manifest: LauncherAppManifest) {
    this.logger.log(`Activate app ${manifest.name} ${manifest.url}`)
    this.isBetweenWindows = true
    try {
      const old = this.mainWin
      this.mainWin = undefined
      await old?.close()
      this.activatedManifest = manifest
      await this.createAppWindow()
    } finally {
      this.isBetweenWindows = false
    }
  }

  private async createAppWindow() {
    const manifest = this.activatedManifest!
    const { minWidth = 800, minHeight = 600, defaultWidth = 800, defaultHeight = 600 } = manifest
    const tracker = createWindowTracker(this.app, 'app-manager', manifest)
    const geometry = await tracker.getConfig()

    const url = new URL(manifest.url)
    if (this.isFirstStart) {
      url.searchParams.append('bootstrap', 'true')
      // The browser that shows the window may have another language than the system.
      url.searchParams.append('locale', this.app.host.getLocale())
    }
    for (const [name, folder] of Object.entries(this.migrated ?? {})) url.searchParams.append(name, folder)
    this.migrated = undefined

    this.logger.log(`Load main window url ${url}`)
    const window = await this.app.host.createWindow({
      ...this.getPageOptions(),
      title: manifest.name,
      url: url.href,
      width: getLength(geometry.width, defaultWidth, minWidth),
      height: getLength(geometry.height, defaultHeight, minHeight),
      x: geometry.x ?? undefined,
      y: geometry.y ?? undefined,
      minWidth: manifest.minWidth,
      minHeight: manifest.minHeight,
      aspectRatio: manifest.ratio ? minWidth / minHeight : undefined,
      maximized: geometry.maximized,
      // At a first start, the page has to ask for a folder, even if the launcher was started to launch a game.
      show: this.isFirstStart || !this.app.deferredWindowOpen,
    })
    this.mainWin = window
    this.mainWinParked = false
    window.once('closed', () => {
      if (this.mainWin !== window) return
      this.mainWin = undefined
      this.mainWinParked = this.parking
    })
    window.once('ready-to-show', () => this.logger.log('App Window is ready to show!'))
    this.setupBrowserLogger(window, 'app')
    tracker.track(window)
    this.app.emit('app-booted', manifest)
  }

  /** Opens the window with the game's log. Calls while it is opening share the same promise. */
  createMonitorWindow(): Promise<void> {
    this.monitorOpening ??= this.openMonitorWindow().finally(() => (this.monitorOpening = undefined))
    return this.monitorOpening
  }

  private async openMonitorWindow() {
    const tracker = createWindowTracker(this.app, 'monitor', this.activatedManifest ?? this.app.builtinAppManifest)
    const geometry = await tracker.getConfig()
    this.loggerWin = await this.app.host.createWindow({
      ...this.getPageOptions(),
      title: 'TamBlore Monitor',
      url: getInternalPageUrl('logger.html'),
      bridge: 'monitor',
      width: getLength(geometry.width, 600, 600),
      height: getLength(geometry.height, 400, 400),
      x: geometry.x ?? undefined,
      y: geometry.y ?? undefined,
      minWidth: 600,
      minHeight: 400,
      maximizable: false,
    })
    this.setupBrowserLogger(this.loggerWin, 'logger')
    tracker.track(this.loggerWin)
  }

  showMultiplayerWindow(): Promise<void> {
    this.multiplayerOpening ??= this.openMultiplayerWindow().finally(() => (this.multiplayerOpening = undefined))
    return this.multiplayerOpening
  }

  private async openMultiplayerWindow() {
    const window = this.multiplayerWin
    if (window && !window.isDestroyed()) {
      if (window.isMinimized()) await window.restore()
      return window.show()
    }
    this.multiplayerWin = await this.app.host.createWindow({
      ...this.getPageOptions(),
      title: 'Multiplayer',
      url: getInternalPageUrl('multiplayer.html'),
      bridge: 'multiplayer',
      width: 800,
      height: 600,
    })
    this.setupBrowserLogger(this.multiplayerWin, 'multiplayer')
  }

  async createBrowseWindow() {
    if (this.browserRef && !this.browserRef.isDestroyed()) return this.browserRef.show()
    this.browserRef = await this.app.host.createWindow({
      ...this.getPageOptions(),
      title: 'Ostrel Launcher Browser',
      url: getInternalPageUrl('browser.html'),
      bridge: 'browse',
      width: 860,
      height: 450,
      resizable: false,
    })
  }

  /** Opens the window with the progress while the game data is moved. If the user closes it, the launcher runs on. */
  async startMigrate() {
    this.isBetweenWindows = this.isMoving = true
    await this.app.host.whenReady()
    await this.mainWindowLock.runExclusive(() => this.showMigrationWindow())
  }

  private async showMigrationWindow() {
    if (this.migrationRef && !this.migrationRef.isDestroyed()) return this.migrationRef.show()
    this.migrationRef = await this.app.host.createWindow({
      ...this.getPageOptions(),
      title: 'Ostrel Launcher Migrate',
      url: getInternalPageUrl(`migration.html?locale=${this.i18n.locale}`),
      bridge: 'migration',
      width: 600,
      height: 400,
      resizable: false,
    })
  }

  /** @param result old and new path of the game data, or undefined after a failure: the user then reads the error and closes the window */
  async endMigrate(result?: { from: string; to: string }) {
    this.migrated = result
    // The window with the progress may just be opening again.
    await this.mainWindowLock.waitForUnlock()
    const window = this.migrationRef
    if (result) void window?.close()
    else if (window && !window.isDestroyed()) await once(window, 'closed')
    this.isMoving = false
  }

  getLoggerWindow(): DesktopWindow | undefined {
    if (this.loggerWin?.isDestroyed()) this.loggerWin = undefined
    return this.loggerWin
  }

  /** Path of the launcher's icon that fits the system's light or dark theme. */
  getIcon(kind: 'icon' | 'trayIcon'): string | undefined {
    const darkIcons = { icon: 'darkIcon', trayIcon: 'darkTrayIcon' } as const
    return this.app.builtinAppManifest.iconSets?.[this.app.host.theme.shouldUseDarkColors ? darkIcons[kind] : kind]
  }

  /** Options for all windows with launcher pages, including those that pages open. */
  private getPageOptions() {
    return {
      bridge: 'main',
      icon: this.getIcon('icon'),
      userAgent: this.app.userAgent,
      onMessage: (channel, args, sender) => {
        const handler = this.handlers.get(channel)
        if (!handler) throw new Error(`Nothing in the launcher answers "${channel}"`)
        return handler({ sender }, ...args)
      },
      onWindowOpen: (request) => this.windowOpenHandler(request),
      onNavigate: (url) => this.onWebContentWillNavigate(url),
    } satisfies Partial<WindowOptions>
  }

  /** Lets launcher pages open windows with other launcher pages. Other URLs open in the user's browser. */
  windowOpenHandler({ url, features }: WindowOpenRequest): Omit<WindowOptions, 'url'> | undefined {
    if (isLauncherPage(url, this.activatedManifest?.url)) {
      return { ...this.getPageOptions(), title: this.activatedManifest?.name ?? '', ...parseWindowFeatures(features) }
    }
    this.openExternal(url)
    return undefined
  }

  /** Returns whether a page may navigate to a URL. If it is no launcher page, it opens in the user's browser instead. */
  onWebContentWillNavigate(url: string): boolean {
    const isAllowed = isLauncherPage(url, this.activatedManifest?.url)
    if (!isAllowed) this.openExternal(url)
    return isAllowed
  }

  private openExternal(url: string) {
    if (isExternalAddress(url)) void this.app.shell.openInBrowser(url)
    else this.logger.warn(`Refuse to open ${url}`)
  }

  getLoginSuccessHTML(): string {
    const time = '<span id="countdown">10</span>'
    return getLoginSuccessHTML(this.i18n.t('urlSuccess'), this.i18n.t('autoCloseHint', { time }))
  }

  getOldSignInText(): string {
    return this.i18n.t('urlOld')
  }

  openDevTools() {
    for (const window of this.app.host.getWindows()) {
      window.openDevTools().catch((error) => this.logger.warn(`Fail to open the developer tools of ${window.title}`, error))
    }
  }

  setupBrowserLogger(window: DesktopWindow, name: string) {
    const logger = this.app.getLogger(name, name)
    const writers: Partial<Record<ConsoleMessage['level'], (text: string) => void>> = {
      info: logger.log,
      warning: logger.warn,
      error: logger.warn,
    }
    window.on('console', ({ level, text }) => writers[level]?.(text))
  }
}
