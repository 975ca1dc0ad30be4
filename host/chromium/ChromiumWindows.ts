import { Mutex } from 'async-mutex'
import type { Protocol } from 'puppeteer-core'
import { CDPSessionEvent, type CDPSession } from 'puppeteer-core/internal/api/CDPSession.js'
import type { WindowOptions } from '../DesktopHost.ts'
import type { Taskbar } from '../taskbar/Taskbar.ts'
import { getLocale } from '../system/locale.ts'
import type { X11Desktop } from '../x11/X11Desktop.ts'
import type { Browser } from './Browser.ts'
import { ChromiumWindow } from './ChromiumWindow.ts'

interface ChromiumWindowsParts {
  browser: Browser
  desktop?: X11Desktop
  /** Script that runs in the window's pages before anything else. */
  getPageProgram(options: WindowOptions): Promise<string>
  taskbar: Taskbar
  /** Called when the browser starts to open a window. */
  onOpening(): void
  /** Called for every window before its page runs. */
  onCreated(window: ChromiumWindow): Promise<void>
  onClosed(window: ChromiumWindow): void
}

interface Page {
  session: CDPSession
  target: Protocol.Target.TargetID
}

interface ExpectedWindow {
  options: WindowOptions
  resolve(window: ChromiumWindow): void
  reject(error: unknown): void
}

/** Timeout for the browser to open a window, in ms. */
const OPEN_TIMEOUT = 30_000

/** Permissions that the launcher's pages get without asking the user. */
const PERMISSIONS: Protocol.Browser.PermissionType[] = ['audioCapture', 'clipboardReadWrite', 'clipboardSanitizedWrite', 'notifications']

/** Opens windows in the browser. Closes all pages that the launcher did not request, such as a new tab. */
export class ChromiumWindows {
  /** Open windows, by the target id of their page. */
  readonly all = new Map<string, ChromiumWindow>()
  /** Target ids of pages that the launcher did not request. They must not load anything. */
  readonly refused = new Set<string>()
  private expected?: ExpectedWindow
  /** Windows are opened one by one: otherwise a page could be assigned to the wrong window of the desktop. */
  private readonly opening = new Mutex()
  /** Setup of new windows, by the target id of their page. */
  private readonly preparations = new Map<string, { created: Promise<ChromiumWindow>; finished: Promise<void> }>()

  constructor(private readonly parts: ChromiumWindowsParts) {
    const { connection } = parts.browser
    connection.on('Target.attachedToTarget', ({ sessionId, targetInfo }: Protocol.Target.AttachedToTargetEvent) => {
      void this.receive(connection.session(sessionId)!, targetInfo)
    })
    const followDesktop = (changed: number) => {
      for (const window of this.all.values()) window.followDesktop(changed)
    }
    parts.desktop?.on('changed', followDesktop)
    void parts.browser.ended.then(() => {
      parts.desktop?.off('changed', followDesktop)
      this.expected?.reject(new Error('The browser that shows the windows has ended'))
    })
  }

  open(options: WindowOptions): Promise<ChromiumWindow> {
    return this.opening.runExclusive(async () => {
      const opened = new Promise<ChromiumWindow>((resolve, reject) => (this.expected = { options, resolve, reject }))
      const timer = setTimeout(() => this.expected?.reject(new Error(`The browser did not open a window for ${options.url}`)), OPEN_TIMEOUT)
      try {
        const requested = this.parts.browser.openWindow(options.url).then(this.parts.onOpening)
        // If the browser cannot open a window at all, `requested` rejects at once, without the timeout.
        await Promise.race([opened, requested])
        return await opened
      } finally {
        clearTimeout(timer)
      }
    })
  }

  /** The window of a page, once it has been created. Frames within a page have none. */
  async find(page: string): Promise<ChromiumWindow | undefined> {
    await this.preparations.get(page)?.created.catch(() => {})
    return this.all.get(page)
  }

  /** Resolves when the window is set up, so that its page may load. */
  async whenPrepared(page: string) {
    await this.preparations.get(page)?.finished
  }

  private async receive(session: CDPSession, { type, targetId, url }: Protocol.Target.TargetInfo) {
    const page = { session, target: targetId }
    if (type === 'page' && this.expected && url === new URL(this.expected.options.url).href) {
      this.adopt(page, this.expected)
    } else if (type === 'page') {
      this.refused.add(targetId)
      await this.parts.browser.connection.send('Target.closeTarget', { targetId }).catch(() => {})
    } else {
      // The browser also pauses developer tools and web workers at their start. These only have to be resumed.
      await session.send('Runtime.runIfWaitingForDebugger').catch(() => {})
    }
  }

  /** Creates the requested window from its page. */
  private adopt(page: Page, expected: ExpectedWindow) {
    this.expected = undefined
    page.session.once(CDPSessionEvent.Disconnected, () => this.remove(page.target))
    const created = this.create(page, expected.options)
    this.preparations.set(page.target, { created, finished: this.prepare(page, created, expected) })
  }

  private async create({ session, target }: Page, options: WindowOptions): Promise<ChromiumWindow> {
    const { browser, desktop, taskbar } = this.parts
    const [{ windowId }, nativeWindow] = await Promise.all([
      browser.connection.send('Browser.getWindowForTarget', { targetId: target }),
      desktop?.takeArrival(),
    ])
    const native = desktop && nativeWindow ? { desktop, window: nativeWindow } : undefined
    const window = new ChromiumWindow({ browser, session, target, windowId, options, native, taskbar })
    this.all.set(target, window)
    this.followOpening(window)
    return window
  }

  private async prepare({ session, target }: Page, created: Promise<ChromiumWindow>, { options, resolve, reject }: ExpectedWindow) {
    const { browser, getPageProgram, onCreated } = this.parts
    try {
      const [window, program] = await Promise.all([created, getPageProgram(options)])
      await Promise.all([
        session.send('Page.enable'),
        window.page.install(program),
        window.place(),
        browser.connection.send('Browser.grantPermissions', { origin: new URL(options.url).origin, permissions: PERMISSIONS }),
        // Without language packs, the browser writes dates as in the USA. An error means that the process already has a locale.
        session.send('Emulation.setLocaleOverride', { locale: getLocale().replace('-', '_') }).catch(() => {}),
        options.userAgent && session.send('Network.setUserAgentOverride', { userAgent: options.userAgent }),
        onCreated(window),
      ])
      resolve(window)
      // The caller of `open` can now add its listeners before the page runs.
      await new Promise(setImmediate)
      session.send('Runtime.runIfWaitingForDebugger').catch(() => {})
    } catch (error) {
      // The user may have closed the window during its setup.
      this.remove(target)
      reject(error)
    }
  }

  private remove(page: string) {
    const window = this.all.get(page)
    this.all.delete(page)
    this.preparations.delete(page)
    if (!window) return
    window.destroy()
    this.parts.onClosed(window)
  }

  /** Asks `onWindowOpen` about each window that a page wants to open. */
  private followOpening(window: ChromiumWindow) {
    const named = new Map<string, ChromiumWindow>()
    const open = async (url: string, frameName: string, options: Omit<WindowOptions, 'url'>) => {
      const known = named.get(frameName)
      if (known && !known.isDestroyed()) {
        await known.loadUrl(url)
        await known.show()
      } else {
        const opened = await this.open({ ...options, url })
        if (frameName && frameName !== '_blank') named.set(frameName, opened)
      }
    }
    window.page.on('open', ({ url, frameName, features }) => {
      const options = window.options.onWindowOpen?.({ url, frameName, features }, window)
      // The page does not wait for the window, so there is no one to report an error to.
      if (options) open(url, frameName, options).catch(() => {})
    })
  }
}
