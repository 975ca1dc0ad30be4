import { Mutex } from 'async-mutex'
import type { Protocol } from 'puppeteer-core'
import { CDPSessionEvent, type CDPSession } from 'puppeteer-core/internal/api/CDPSession.js'
import type { WindowOptions } from '../DesktopHost.ts'
import type { X11Desktop } from '../x11/X11Desktop.ts'
import type { Browser } from './Browser.ts'
import { ChromiumWindow } from './ChromiumWindow.ts'

type TargetInfo = Protocol.Target.TargetInfo

export interface ChromiumWindowsParts {
  browser: Browser
  desktop?: X11Desktop
  /** The program that runs in the pages of a window before anything else. */
  getPageProgram(options: WindowOptions): Promise<string>
  setProgress(progress: number): Promise<void>
  /** Called for every window before its page runs. */
  onCreated(window: ChromiumWindow): Promise<void>
  onClosed(window: ChromiumWindow): void
}

/** A window that was asked for and whose page has not come yet. */
interface ExpectedWindow {
  options: WindowOptions
  /** The window whose page opens this one; nothing when the program does. */
  opener?: string
  resolve(window: ChromiumWindow): void
  reject(error: unknown): void
}

/** How long the browser may take to open a window. */
const OPEN_TIMEOUT = 30_000

/** What a window of a page needs to be allowed in order to work as a desktop program. */
const PERMISSIONS: Protocol.Browser.PermissionType[] = ['audioCapture', 'clipboardReadWrite', 'clipboardSanitizedWrite', 'notifications']

/** Opens windows in the browser, and closes at once what nobody asked for, such as a new tab. */
export class ChromiumWindows {
  readonly all = new Map<string, ChromiumWindow>()
  /** The pages of windows that were closed because nobody asked for them. They load nothing. */
  readonly refused = new Set<string>()
  private expected: ExpectedWindow[] = []
  /** One window after the other, or their pages and their places on the desktop could be mixed up. */
  private readonly opening = new Mutex()
  private readonly setUp = new Map<string, Promise<void>>()

  constructor(private readonly parts: ChromiumWindowsParts) {
    const { connection } = parts.browser
    connection.on('Target.attachedToTarget', ({ sessionId, targetInfo }: Protocol.Target.AttachedToTargetEvent) => {
      void this.receive(connection.session(sessionId)!, targetInfo)
    })
    parts.desktop?.on('changed', (changed) => {
      for (const window of this.all.values()) window.followDesktop(changed)
    })
  }

  open(options: WindowOptions): Promise<ChromiumWindow> {
    return this.opening.runExclusive(() => {
      const opened = this.expect(options)
      this.parts.browser.openWindow(options.url)
      return opened
    })
  }

  /** Settles once a page may load: everything that must be in it before its own scripts is in place. */
  async whenSetUp(page: string) {
    await this.setUp.get(page)
  }

  private expect(options: WindowOptions, opener?: string): Promise<ChromiumWindow> {
    return new Promise((resolve, reject) => {
      const expected = { options, opener, resolve, reject }
      this.expected.push(expected)
      setTimeout(() => {
        this.expected = this.expected.filter((other) => other !== expected)
        reject(new Error(`The browser did not open a window for ${options.url}`))
      }, OPEN_TIMEOUT).unref()
    })
  }

  private async receive(session: CDPSession, info: TargetInfo) {
    const { connection } = this.parts.browser
    session.once(CDPSessionEvent.Disconnected, () => this.remove(info.targetId))
    const expected = info.type === 'page' ? this.takeExpected(info) : undefined
    if (expected) {
      const page = this.createWindow(session, info.targetId, expected)
      this.setUp.set(info.targetId, page)
      return
    }
    // Other things than pages, such as the developer tools and workers, only wait to be let go.
    await session.send('Runtime.runIfWaitingForDebugger').catch(() => {})
    if (info.type === 'page') {
      this.refused.add(info.targetId)
      await connection.send('Target.closeTarget', { targetId: info.targetId }).catch(() => {})
    }
  }

  private takeExpected({ openerId, url }: TargetInfo): ExpectedWindow | undefined {
    const index = this.expected.findIndex(({ opener, options }) => opener === openerId && (openerId || options.url === url))
    return index < 0 ? undefined : this.expected.splice(index, 1)[0]
  }

  private async createWindow(session: CDPSession, target: string, { options, resolve, reject }: ExpectedWindow) {
    const { browser, desktop, getPageProgram, setProgress, onCreated } = this.parts
    try {
      const [{ windowId }, nativeWindow, program] = await Promise.all([
        browser.connection.send('Browser.getWindowForTarget', { targetId: target }),
        desktop?.takeArrival(),
        getPageProgram(options),
      ])
      const native = desktop && nativeWindow ? { desktop, window: nativeWindow } : undefined
      const window = new ChromiumWindow({ browser, session, target, windowId, options, native, setProgress })
      this.all.set(target, window)
      this.followOpening(window)
      await Promise.all([
        session.send('Page.enable'),
        window.page.install(program),
        window.frame.place(),
        browser.connection.send('Browser.grantPermissions', { origin: new URL(options.url).origin, permissions: PERMISSIONS }),
        options.userAgent && session.send('Network.setUserAgentOverride', { userAgent: options.userAgent }),
        onCreated(window),
      ])
      session.once('Page.domContentEventFired', () => {
        window.emit('ready-to-show')
        if (options.show !== false) void window.show()
      })
      resolve(window)
      // Whoever asked for the window gets to add listeners before its page runs.
      await new Promise(setImmediate)
      await session.send('Runtime.runIfWaitingForDebugger')
    } catch (error) {
      reject(error)
    }
  }

  private remove(page: string) {
    const window = this.all.get(page)
    this.all.delete(page)
    this.setUp.delete(page)
    this.refused.delete(page)
    if (!window) return
    window.destroy()
    this.parts.onClosed(window)
  }

  /** Lets the program decide about the windows that a page opens. */
  private followOpening(window: ChromiumWindow) {
    window.page.on('open', ({ url, frameName, features }) => {
      const options = window.options.onWindowOpen?.({ url, frameName, features }, window)
      if (!options) return
      // The page opens windows of its own origin itself, so that it holds on to them. The browser asks for the others.
      const isOwn = new URL(url).origin === new URL(window.options.url).origin
      const opened = isOwn ? this.expect({ ...options, url }, window.id) : this.open({ ...options, url })
      opened.catch(() => {})
    })
  }
}
