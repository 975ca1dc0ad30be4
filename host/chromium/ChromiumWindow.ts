import { EventEmitter } from 'node:events'
import { format } from 'node:util'
import type { Protocol } from 'puppeteer-core'
import type { CDPSession } from 'puppeteer-core/internal/api/CDPSession.js'
import type { ConsoleMessage, DesktopWindow, DesktopWindowEvents, Rectangle, WindowOptions } from '../DesktopHost.ts'
import type { Taskbar } from '../taskbar/Taskbar.ts'
import type { Browser } from './Browser.ts'
import { PageConnection } from './PageConnection.ts'
import { WindowFrame, type NativeWindow } from './WindowFrame.ts'

interface ChromiumWindowParts {
  browser: Browser
  session: CDPSession
  target: Protocol.Target.TargetID
  windowId: Protocol.Browser.WindowID
  options: WindowOptions
  native?: NativeWindow
  taskbar: Taskbar
}

const CONSOLE_LEVELS: Partial<Record<Protocol.Runtime.ConsoleAPICalledEvent['type'], ConsoleMessage['level']>> = {
  debug: 'debug',
  warning: 'warning',
  error: 'error',
  assert: 'error',
}

const FRAME_EVENTS = [
  ...(['bounds-changed', 'maximize', 'unmaximize', 'minimize', 'restore'] as const),
  ...(['enter-full-screen', 'leave-full-screen', 'focus', 'blur'] as const),
]

/** A browser window that shows one page, without tabs and address bar. */
export class ChromiumWindow extends EventEmitter<DesktopWindowEvents> implements DesktopWindow {
  readonly id: string
  readonly title: string
  readonly options: WindowOptions
  readonly page: PageConnection
  readonly frame: WindowFrame
  /** The address that the launcher has last loaded into the window. */
  private chosenUrl: string
  private ready = false
  private flashing = false
  /** Whether `close` was called. */
  private isClosing = false
  /** Whether the page is about to reload, because of the user's key or a script. */
  private isReloading = false
  private destroyed = false

  constructor(private readonly parts: ChromiumWindowParts) {
    super()
    const { browser, session, target, windowId, options, native } = parts
    this.id = target
    this.title = options.title
    this.options = options
    this.chosenUrl = withoutFragment(options.url)
    this.frame = new WindowFrame(browser, windowId, options, native)
    for (const event of FRAME_EVENTS) this.frame.on(event, () => this.emit(event))
    this.frame.on('focus', () => void this.flashFrame(false))

    this.page = new PageConnection(session, target, new URL(options.url).origin)
    this.page.on('started', () => {
      this.isReloading = false
      this.emit('page-started')
    })
    this.page.on('ready', () => this.becomeReady())
    session.on('Page.frameNavigated', ({ frame }) => {
      // A page that cannot be loaded also counts as ready: the user has to see the browser's error page.
      if (frame.id === target && frame.unreachableUrl) this.becomeReady()
    })
    session.on('Page.frameStartedNavigating', ({ frameId, navigationType }) => {
      if (frameId === target) this.isReloading = navigationType.startsWith('reload')
    })
    session.on('Page.frameRequestedNavigation', ({ frameId, reason }) => {
      if (frameId === target) this.isReloading = reason === 'reload'
    })
    session.on('Page.javascriptDialogOpening', ({ type }) => {
      if (type === 'beforeunload') this.answerBeforeUnload().catch(() => {})
    })
    this.page.on('window', ({ hasFocus }) => {
      this.frame.setFocused(hasFocus)
      this.frame.lookSoon()
    })
    this.page.on('invoke', async ({ id, channel, args }) => {
      const answer = this.page.getAnswer()
      try {
        answer({ type: 'answer', id, result: await options.onMessage?.(channel, args, this) })
      } catch (error) {
        answer({ type: 'failure', id, error })
      }
    })
    this.page.on('path', async ({ id }) => {
      const answer = this.page.getAnswer()
      const path = await this.getFilePath(id).catch(() => '')
      answer({ type: 'answer', id, result: path })
    })
    this.forwardConsole()
  }

  get maximizable() {
    return this.frame.maximizable
  }

  /** X11 id of the window, if there is an X server. */
  get nativeId() {
    return this.parts.native?.window
  }

  isDestroyed = () => this.destroyed
  isVisible = () => !this.destroyed && this.frame.isVisible()
  isFocused = () => this.isVisible() && this.frame.isFocused()
  isMaximized = () => this.frame.isMaximized()
  isMinimized = () => this.frame.isMinimized()
  isFullScreen = () => this.frame.isFullScreen()
  getBounds = () => this.frame.getBounds()
  setBounds = (bounds: Partial<Rectangle>) => this.frame.setBounds(bounds)
  hide = () => this.frame.hide()
  maximize = () => this.frame.changeState('maximized')
  unmaximize = () => this.frame.changeState('normal')
  minimize = () => this.frame.changeState('minimized')
  restore = () => this.frame.restore()
  setFullScreen = (on: boolean) => this.frame.changeState(on ? 'fullscreen' : 'normal')

  /** Gives a new window its size and position, and the keyboard if it is already visible. That is so without an X server. */
  async place() {
    await this.frame.place()
    if (this.isVisible()) await this.focus()
  }

  async show() {
    await this.frame.show()
    await this.focus()
  }

  async focus() {
    const { browser, native, target } = this.parts
    if (native) await native.desktop.activate(native.window)
    // The desktop gives the keyboard to the window, and the browser then has to give it to the page.
    await browser.connection.send('Target.activateTarget', { targetId: target })
  }

  async close() {
    if (this.destroyed) return
    this.isClosing = true
    const closed = new Promise<void>((resolve) => this.once('closed', resolve))
    this.parts.browser.connection.send('Target.closeTarget', { targetId: this.id }).catch(() => {})
    await closed
  }

  async flashFrame(on: boolean) {
    const { native, taskbar } = this.parts
    // An X11 window that was hidden with the focus reports no new focus when it is shown, which would have to end the flashing.
    if (on === this.flashing || (on && this.frame.isFocused())) return
    this.flashing = on
    if (native) await native.desktop.demandAttention(native.window, on)
    else taskbar.flash(on)
  }

  async setProgressBar(progress: number) {
    this.parts.taskbar.setProgress(progress)
  }

  async openDevTools() {
    await this.parts.browser.connection.send('Target.openDevTools', { targetId: this.id })
  }

  async findInPage(text: string, { forward = true, matchCase = false } = {}) {
    // Arguments: text, match case, backwards, wrap around at the end.
    await this.evaluate(`window.find(${JSON.stringify(text)}, ${matchCase}, ${!forward}, true)`)
  }

  async stopFindInPage() {
    await this.evaluate('getSelection().removeAllRanges()')
  }

  async requestMicrophone(): Promise<boolean> {
    // The browser allows every window to use the microphone. macOS also asks the user.
    if (process.platform !== 'darwin') return true
    const listenOnce = `navigator.mediaDevices.getUserMedia({ audio: true })
      .then((stream) => stream.getTracks().forEach((track) => track.stop()))`
    return this.evaluate(listenOnce).then(
      () => true,
      () => false,
    )
  }

  /** Whether the page may navigate to an address. What the launcher loads with `loadUrl` is always allowed. */
  mayGoTo(url: string): boolean {
    return url === this.chosenUrl || (this.options.onNavigate?.(url, this) ?? true)
  }

  async loadUrl(url: string) {
    this.chosenUrl = withoutFragment(url)
    const { errorText } = await this.parts.session.send('Page.navigate', { url })
    if (errorText) throw new Error(`Cannot load ${url}: ${errorText}`)
  }

  send(channel: string, ...args: unknown[]) {
    this.page.post({ type: 'push', channel, args })
  }

  /** Runs a script in the page as if the user had just clicked there: some functions of browsers work only then. */
  async evaluate(expression: string): Promise<any> {
    const { result, exceptionDetails } = await this.parts.session.send('Runtime.evaluate', {
      expression,
      awaitPromise: true,
      returnByValue: true,
      userGesture: true,
    })
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result.value
  }

  /** With "system", the page follows the system's setting. */
  async setColorScheme(scheme: 'dark' | 'light' | 'system') {
    const value = scheme === 'system' ? '' : scheme
    await this.parts.session.send('Emulation.setEmulatedMedia', { features: [{ name: 'prefers-color-scheme', value }] })
  }

  /** Called with the X11 id of each window that has changed on the desktop. */
  followDesktop = (window: number) => {
    if (window === this.parts.native?.window) this.frame.lookSoon()
  }

  /** Called when the browser has closed the window. */
  destroy() {
    this.destroyed = true
    this.emit('closed')
  }

  /**
   * Answers a page that asks to stay open (`beforeunload`). If the user closes the window, it is only hidden, and the page closes
   * it when its work is done. Reloading and `close` are not held up.
   */
  private async answerBeforeUnload() {
    const mustGo = () => this.isClosing || this.isReloading
    // The page stands still until it gets the answer, so it gets one even if the window cannot be hidden.
    if (!mustGo()) await this.hide().catch(() => {})
    await this.parts.session.send('Page.handleJavaScriptDialog', { accept: mustGo() })
  }

  private becomeReady() {
    if (this.ready) return
    this.ready = true
    this.emit('ready-to-show')
    if (this.options.show === false) this.frame.putAway()
    // The user may close the window at this moment.
    else if (!this.isVisible()) this.show().catch(() => {})
  }

  private async getFilePath(id: number): Promise<string> {
    const { objectId } = await this.page.call('takeFile', id)
    const { path } = await this.parts.session.send('DOM.getFileInfo', { objectId: objectId! })
    await this.parts.session.send('Runtime.releaseObject', { objectId: objectId! })
    return path
  }

  private forwardConsole() {
    const { session } = this.parts
    session.on('Runtime.consoleAPICalled', ({ type, args }) => {
      this.emit('console', { level: CONSOLE_LEVELS[type] ?? 'info', text: format(...args.map(describe)) })
      // The browser keeps every object that a page has printed until this command.
      if (args.some(({ objectId }) => objectId)) session.send('Runtime.releaseObjectGroup', { objectGroup: 'console' }).catch(() => {})
    })
    session.on('Runtime.exceptionThrown', ({ exceptionDetails: { exception, text } }) => {
      this.emit('console', { level: 'error', text: exception?.description ?? text })
    })
  }
}

/** An argument of a console message. The preview has only some fields of an object, but tells more than its class. */
function describe({ value, description, subtype, preview }: Protocol.Runtime.RemoteObject): unknown {
  if (!preview || subtype === 'error') return value ?? description ?? subtype
  const members = preview.properties.map(({ name, value }) => (subtype === 'array' ? value : `${name}: ${value}`))
  return `${description} { ${members.join(', ')} }`
}

/** Requests never contain the fragment of a URL, so addresses are compared without it. */
function withoutFragment(url: string): string {
  return new URL(url).href.split('#')[0]
}
