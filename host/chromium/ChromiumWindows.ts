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
  /** The program that runs in the pages of a window before anything else. */
  getPageProgram(options: WindowOptions): Promise<string>
  taskbar: Taskbar
  /** Called when the browser has begun to open a window. */
  onOpening(): void
  /** Called for every window before its page runs. */
  onCreated(window: ChromiumWindow): Promise<void>
  onClosed(window: ChromiumWindow): void
}

/** A page of the browser, and the way to steer it. */
interface Page {
  session: CDPSession
  target: Protocol.Target.TargetID
}

/** A window that was asked for and that the browser has not opened yet. */
interface ExpectedWindow {
  options: WindowOptions
  resolve(window: ChromiumWindow): void
  reject(error: unknown): void
}

/** How long the browser may take to open a window. */
const OPEN_TIMEOUT = 30_000

/** What a page must be allowed so that it can be the face of a desktop program. */
const PERMISSIONS: Protocol.Browser.PermissionType[] = ['audioCapture', 'clipboardReadWrite', 'clipboardSanitizedWrite', 'notifications']

/** Opens windows in the browser, and closes at once what nobody asked for, such as a new tab. */
export class ChromiumWindows {
  /** The open windows by the browser's names for their pages. */
  readonly all = new Map<string, ChromiumWindow>()
  /** The pages of windows that nobody asked for. They must not even load. */
  readonly refused = new Set<string>()
  private expected?: ExpectedWindow
  /** One window after the other, or their pages and their places on the desktop could be mixed up. */
  private readonly opening = new Mutex()
  /** What is done with the pages of new windows, by the browser's names for them. */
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
        // Whichever comes first: the window, or the reason why there will be none.
        await Promise.race([opened, requested])
        return await opened
      } finally {
        clearTimeout(timer)
      }
    })
  }

  /** The window that a page is in, once it is known. Frames within pages have none. */
  async find(page: string): Promise<ChromiumWindow | undefined> {
    await this.preparations.get(page)?.created.catch(() => {})
    return this.all.get(page)
  }

  /** Settles once everything is in place that must be in a window before its page loads. */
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
      // The developer tools, and workers of pages, only wait to be let go.
      await session.send('Runtime.runIfWaitingForDebugger').catch(() => {})
    }
  }

  /** Makes the window that was asked for from a page. */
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
        window.frame.place(),
        browser.connection.send('Browser.grantPermissions', { origin: new URL(options.url).origin, permissions: PERMISSIONS }),
        // A browser without its language packs writes dates as Americans do. Pages that share a process share this, too.
        session.send('Emulation.setLocaleOverride', { locale: getLocale().replace('-', '_') }).catch(() => {}),
        options.userAgent && session.send('Network.setUserAgentOverride', { userAgent: options.userAgent }),
        onCreated(window),
      ])
      resolve(window)
      // Whoever asked for the window gets to add listeners before its page runs.
      await new Promise(setImmediate)
      session.send('Runtime.runIfWaitingForDebugger').catch(() => {})
    } catch (error) {
      // The user may have closed the window before it was finished.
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

  /** Lets the program decide about the windows that a page wants to open. */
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
      // The page does not wait for the window, and so hears nothing of a failure.
      if (options) open(url, frameName, options).catch(() => {})
    })
  }
}
