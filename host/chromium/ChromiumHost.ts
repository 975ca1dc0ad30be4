import { EventEmitter } from 'node:events'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type {
  DesktopHost,
  DesktopHostEvents,
  DesktopHostOptions,
  DesktopWindow,
  NotificationOptions,
  PageRequestHandler,
  Rectangle,
  TrayOptions,
  WindowOptions,
} from '../DesktopHost.ts'
import { createDialogs } from '../dialogs/createDialogs.ts'
import { getDisplays } from '../system/displays.ts'
import { findUserFolder, getSystemFolder } from '../system/folders.ts'
import { findForeignFiles, findOwnerBesideRoot } from '../system/foreignFiles.ts'
import { getLocale } from '../system/locale.ts'
import { relaunchAtExit } from '../system/programCommand.ts'
import { findSystemProxy } from '../system/proxy.ts'
import { shellOperations } from '../system/shellOperations.ts'
import { requestSingleInstance } from '../system/singleInstance.ts'
import { isSystemDark } from '../system/theme.ts'
import { getSchemeRegistration } from '../system/urlScheme.ts'
import { createTaskbar } from '../taskbar/createTaskbar.ts'
import { createTray } from '../tray/createTray.ts'
import type { X11Desktop } from '../x11/X11Desktop.ts'
import { getPortNumber, LASTING_HOST, OFFER_DOMAIN, openAnswerPort } from './answerPort.ts'
import { Browser } from './Browser.ts'
import { ChromiumTheme } from './ChromiumTheme.ts'
import type { ChromiumWindow } from './ChromiumWindow.ts'
import type { ChromiumWindows } from './ChromiumWindows.ts'
import { findBrowser } from './findBrowser.ts'
import { PageNotifications } from './PageNotifications.ts'

/** Maximum number of files that an error message lists. */
const MANY_FILES = 5

/** Timeout for Windows or macOS to tell where the displays are, in ms, as a window waits for it. */
const DISPLAYS_TIMEOUT = 5000

/** Objects that live as long as one process of the browser. */
interface Engine {
  browser: Browser
  windows: ChromiumWindows
}

/** The desktop, with windows shown by an installed browser: Chromium, Chrome or Edge. */
export class ChromiumHost extends EventEmitter<DesktopHostEvents> implements DesktopHost {
  readonly version: string
  readonly dialogs = createDialogs((window) => (window as ChromiumWindow).nativeId)
  readonly shell = shellOperations
  readonly theme = new ChromiumTheme(
    () => this.getWindows(),
    () => this.emit('theme-updated'),
  )

  getPath = getSystemFolder
  findUserFolder = findUserFolder
  getProxy = findSystemProxy
  getLocale = getLocale
  createTray = (options: TrayOptions) => createTray(options)

  private readonly notifications = new PageNotifications()
  private readonly pagePrograms = new Map<string, Promise<string>>()
  private requestHandler: PageRequestHandler = async () => ({ status: 404, headers: {} })
  private desktop?: Promise<X11Desktop | undefined>
  /** The displays of Windows or macOS at the launcher's start, for the first window. */
  private firstDisplays?: Promise<Rectangle[]>
  private starting?: Promise<Engine>
  private engine?: Engine
  private hasShownWindows = false
  private refusesOtherStarts = false

  constructor(private readonly options: Required<DesktopHostOptions>) {
    super()
    this.version = options.version
  }

  async whenReady() {
    await this.getDesktop()
  }

  async quit() {
    await this.close()
    process.exit(0)
  }

  async close() {
    await this.engine?.browser.close()
    const desktop = await this.desktop
    desktop?.close()
  }

  exit(code: number) {
    process.exit(code)
  }

  relaunch(args: string[]) {
    relaunchAtExit(args)
  }

  async requestSingleInstanceLock(): Promise<boolean> {
    await this.leaveOthersData()
    const isOnlyOne = await requestSingleInstance(this.getDataFolder(), process.argv.slice(2), (args) => {
      if (!this.refusesOtherStarts) this.emit('second-instance', args)
      return !this.refusesOtherStarts
    })
    // Start the browser now, as it takes longest. Meanwhile, the launcher does everything else.
    if (isOnlyOne) void this.getEngine()
    // Windows and macOS start a program for this, which also takes long.
    if (isOnlyOne && process.platform !== 'linux') this.firstDisplays = getDisplays()
    return isOnlyOne
  }

  refuseOtherStarts() {
    this.refusesOtherStarts = true
  }

  isDefaultProtocolClient(scheme: string) {
    return getSchemeRegistration(scheme, this.options.title, this.options.name).isSet()
  }

  setAsDefaultProtocolClient(scheme: string) {
    return getSchemeRegistration(scheme, this.options.title, this.options.name).set()
  }

  async createWindow(options: WindowOptions): Promise<DesktopWindow> {
    this.firstDisplays = undefined
    const { browser, windows } = await this.getEngine()
    try {
      return await windows.open(options)
    } catch (error) {
      if (browser.isRunning) throw error
      // The browser has just ended. A new one can open the window.
      return (await this.getEngine()).windows.open(options)
    }
  }

  getWindows(): ChromiumWindow[] {
    return [...(this.engine?.windows.all.values() ?? [])]
  }

  async getDisplays(): Promise<Rectangle[]> {
    if (process.platform === 'linux') return (await this.getDesktop())?.getDisplays() ?? []
    return Promise.race([this.firstDisplays ?? getDisplays(), sleep(DISPLAYS_TIMEOUT, [], { ref: false })])
  }

  setRequestHandler(handler: PageRequestHandler) {
    this.requestHandler = handler
  }

  async showNotification(options: NotificationOptions) {
    const [window] = this.getWindows()
    if (window) await this.notifications.show(window, options)
  }

  async writeClipboard(text: string) {
    const windows = this.getWindows()
    const window = windows.find((candidate) => candidate.isFocused()) ?? windows[0]
    await window?.evaluate(`navigator.clipboard.writeText(${JSON.stringify(text)})`)
  }

  async getGraphicsAdapters() {
    const { browser } = await this.getEngine()
    const { gpu } = await browser.connection.send('SystemInfo.getInfo')
    return gpu.devices.map(({ vendorId, deviceId }, index) => ({ vendorId, deviceId, active: index === 0 }))
  }

  async isOnBatteryPower(): Promise<boolean> {
    const [window] = this.getWindows()
    return !!(await window?.evaluate('navigator.getBattery().then((battery) => !battery.charging)'))
  }

  private getDataFolder() {
    return join(this.getPath('appData'), this.options.name)
  }

  private getProfile() {
    return join(this.getDataFolder(), 'browser')
  }

  /** Starts the browser if none is running: at the launcher's start, or after the browser has ended by itself. */
  private getEngine(): Promise<Engine> {
    if (this.engine && !this.engine.browser.isRunning) this.engine = this.starting = undefined
    return (this.starting ??= this.startEngine().catch((error: Error) => {
      // Once there have been windows, a game may be running. The dialog's "Quit" would end the launcher, which looks after the game.
      if (!this.hasShownWindows) return this.explainFailedStart(error)
      this.starting = undefined
      throw error
    }))
  }

  /** Tells the user why the browser did not start. Starts it again if the user wants that. */
  private async explainFailedStart(error: Error): Promise<Engine> {
    const foreign = await findForeignFiles(this.getDataFolder()).catch(() => [])
    const files = foreign.slice(0, MANY_FILES).join('\n')
    const message = foreign.length
      ? `The launcher cannot start, because these files belong to another user, perhaps after a start as root:\n\n${files}`
      : error.message
    await this.askToTryAgain(message)
    return this.startEngine().catch((next: Error) => this.explainFailedStart(next))
  }

  /** Refuses to run as root with the data of another user, who could no longer use the files that root creates there. */
  private async leaveOthersData() {
    const folder = this.getDataFolder()
    while (await findOwnerBesideRoot(folder)) {
      await this.askToTryAgain(`The launcher runs as root, but the data in ${folder} belongs to another user. Start it as that user.`)
    }
  }

  /** Ends the process unless the user chooses "Try Again". */
  private async askToTryAgain(message: string) {
    console.error(message)
    const question = { title: this.options.title, message, buttons: ['Quit', 'Try Again'] as [string, string] }
    const { response } = await this.dialogs.showQuestion(question).catch(() => ({ response: 0 }))
    // Exit code 1 would stand for a fault of the launcher.
    if (!response) process.exit(2)
  }

  private getDesktop(): Promise<X11Desktop | undefined> {
    return (this.desktop ??= this.meetDesktop())
  }

  private async meetDesktop(): Promise<X11Desktop | undefined> {
    // Imported only now, so that the browser starts first.
    const { X11Desktop } = await import('../x11/X11Desktop.ts')
    const [desktop, isDark] = await Promise.all([X11Desktop.connect(this.options.name, this.getProfile()), isSystemDark()])
    this.theme.setSystemDark(isDark)
    return desktop
  }

  private async startEngine(): Promise<Engine> {
    const { name, trustedOrigin, lastingFiles } = this.options
    const port = await openAnswerPort()
    const starting = Browser.start({
      program: findBrowser(),
      profile: this.getProfile(),
      windowClass: name,
      trustedOrigins: [trustedOrigin],
      hosts: Object.fromEntries([LASTING_HOST, `*.${OFFER_DOMAIN}`].map((host) => [host, `127.0.0.1:${getPortNumber(port)}`])),
    })
    // Everything else is imported while the browser starts, which takes longest.
    const [browser, desktop, { AnswerServer }, { ChromiumWindows }, { PageRequests }] = await Promise.all([
      starting,
      this.getDesktop(),
      import('./AnswerServer.ts'),
      import('./ChromiumWindows.ts'),
      import('./PageRequests.ts'),
    ])

    const readFile = (url: string) => this.requestHandler({ url, method: 'GET', headers: {}, isFromWindow: true })
    const answers = await AnswerServer.start(port, lastingFiles, readFile)
    const windows = new ChromiumWindows({
      browser,
      desktop,
      getPageProgram: ({ bridge }) => this.getPageProgram(bridge),
      taskbar: createTaskbar(name, browser.pid),
      onOpening: () => this.emit('window-opening'),
      onCreated: async (window) => {
        this.notifications.add(window)
        this.emit('window-created', window)
        await this.theme.add(window)
      },
      onClosed: () => {
        if (!windows.all.size) this.emit('window-all-closed')
      },
    })
    await Promise.all([
      new PageRequests(browser, windows, answers, () => this.requestHandler).start(),
      browser.connection.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true }),
    ])

    void browser.ended.then(() => answers.close())
    this.hasShownWindows = true
    return (this.engine = { browser, windows })
  }

  private getPageProgram(bridge = 'none'): Promise<string> {
    let program = this.pagePrograms.get(bridge)
    if (!program) {
      const read = (name: string) => readFile(join(this.options.pageProgramFolder, `${name}.js`), 'utf8')
      // Bridges remove `__tarqHost`, the access to the main process, before the page runs. Without a bridge, the page could use it.
      const rest = bridge === 'none' ? 'delete window.__tarqHost' : read(bridge)
      const system = `window.__tarqHost.platform = '${process.platform}';`
      program = Promise.all([read('host'), system, rest]).then((parts) => parts.join('\n'))
      this.pagePrograms.set(bridge, program)
    }
    return program
  }
}
