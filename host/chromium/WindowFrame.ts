import { EventEmitter } from 'node:events'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Protocol } from 'puppeteer-core'
import type { DesktopWindowEvents, Rectangle, WindowOptions } from '../DesktopHost.ts'
import type { X11Desktop } from '../x11/X11Desktop.ts'
import type { Browser } from './Browser.ts'

/** A window as the X server knows it. */
export interface NativeWindow {
  desktop: X11Desktop
  window: number
}

type FrameOptions = Pick<
  WindowOptions,
  'x' | 'y' | 'width' | 'height' | 'minWidth' | 'minHeight' | 'resizable' | 'maximizable' | 'aspectRatio' | 'maximized' | 'show'
>

type State = Protocol.Browser.WindowState

/** Delay, in ms, before the window's state is read. During a change it would be neither the old nor the new one. */
const SETTLE_TIME = 50

/** Time, in ms, that a window manager gets to apply a change. Some never do. */
const CHANGE_TIMEOUT = 1000

/** Position, size and state of a window. Browsers do not report their changes: call `lookSoon` whenever there may be one. */
export class WindowFrame extends EventEmitter<DesktopWindowEvents> {
  readonly maximizable: boolean
  private state: State = 'normal'
  /** The state that a minimized window returns to. */
  private restoredState: State = 'normal'
  private bounds: Rectangle
  /** The bounds that a window returns to when it is no longer maximized. */
  private normalBounds: Rectangle
  private hasPlace: boolean
  /** Whether the window is hidden on its X server. */
  private hidden = false
  private focused = false
  private lookTimer?: NodeJS.Timeout
  /** Whether the window passes through intermediate states, which are not reported. */
  private isChanging = false

  constructor(
    private readonly browser: Browser,
    private readonly windowId: Protocol.Browser.WindowID,
    private readonly options: FrameOptions,
    private readonly native?: NativeWindow,
  ) {
    super()
    const { x, y, width, height, resizable, maximizable } = options
    this.maximizable = maximizable !== false && resizable !== false
    this.hasPlace = x !== undefined && y !== undefined
    this.bounds = this.normalBounds = { x: x ?? 0, y: y ?? 0, width, height }
  }

  isVisible = () => !this.hidden && this.state !== 'minimized'
  isFocused = () => this.focused
  isMaximized = () => (this.state === 'minimized' ? this.restoredState : this.state) === 'maximized'
  isMinimized = () => this.state === 'minimized'
  isFullScreen = () => this.state === 'fullscreen'

  /** Gives a new window its size and position. With an X server, the window stays hidden, and gets its position in `show`. */
  async place() {
    const { width, height, maximized, show } = this.options
    await this.sendBounds(this.hasPlace && !this.native ? this.normalBounds : { width, height })
    if (this.native) {
      this.hidden = true
      this.state = maximized ? 'maximized' : 'normal'
      return
    }
    if (maximized) await this.changeState('maximized')
    if (show === false) await this.hide()
  }

  /** Hides a new window that is not to be shown yet. */
  putAway() {
    this.native?.desktop.release(this.native.window)
  }

  async getBounds(): Promise<Rectangle> {
    await this.look()
    return this.bounds
  }

  async setBounds(bounds: Partial<Rectangle>) {
    // The browser only moves windows that are in their normal state.
    await this.changeState('normal')
    await this.sendBounds(bounds)
    await this.look()
  }

  async show() {
    if (this.hidden && this.native) await this.showNative(this.native)
    this.hidden = false
    await this.look()
    await this.restore()
  }

  async hide() {
    if (this.hidden) return
    await this.look()
    // Without an X server, windows can only be minimized, and users can restore them at any time.
    if (!this.native) return this.changeState('minimized')
    this.hidden = true
    this.native.desktop.hide(this.native.window)
  }

  async changeState(state: State) {
    // The browser restores a minimized window that the user closes, and may not be done yet. So minimizing is always requested.
    if (state === this.state && state !== 'minimized') return
    // The browser has to pass through the normal state, except to minimize a maximized window.
    const isDirect = this.state === 'normal' || state === 'normal' || (this.state !== 'fullscreen' && state === 'minimized')
    await this.goThrough(isDirect ? [state] : ['normal', state])
  }

  async restore() {
    if (this.state !== 'minimized') return
    const { restoredState } = this
    await this.requestState('normal')
    // Most desktops restore a window to its previous state, which may not be the normal one.
    await this.waitForState((state) => state !== 'minimized')
    await this.look()
    await this.changeState(restoredState)
  }

  setFocused(focused: boolean) {
    if (focused === this.focused) return
    this.focused = focused
    this.emit(focused ? 'focus' : 'blur')
  }

  /** Reads the window's state once for many changes: dragging a window reports a lot of them. */
  lookSoon() {
    this.lookTimer ??= setTimeout(() => {
      this.lookTimer = undefined
      if (!this.isChanging) this.look().catch(() => {})
    }, SETTLE_TIME)
  }

  /** Reads the window's bounds and state from the browser, and reports what has changed. */
  private async look() {
    const bounds = await this.readBounds()
    if (bounds && !this.hidden) await this.update(bounds)
  }

  private async update({ left, top, width, height, windowState = 'normal' }: Protocol.Browser.Bounds) {
    const before = { maximized: this.isMaximized(), minimized: this.isMinimized(), fullScreen: this.isFullScreen() }
    if (windowState === 'minimized' && !before.minimized) this.restoredState = this.state
    this.state = windowState
    if (before.maximized !== this.isMaximized()) this.emit(before.maximized ? 'unmaximize' : 'maximize')
    if (before.minimized !== this.isMinimized()) this.emit(before.minimized ? 'restore' : 'minimize')
    if (before.fullScreen !== this.isFullScreen()) this.emit(before.fullScreen ? 'leave-full-screen' : 'enter-full-screen')

    const old = this.bounds
    this.bounds = { x: left!, y: top!, width: width!, height: height! }
    if (windowState === 'normal') this.normalBounds = this.bounds
    if (old.x !== left || old.y !== top || old.width !== width || old.height !== height) this.emit('bounds-changed')
    // Some window managers maximize a window even if it has declared that it cannot be maximized.
    if (windowState === 'maximized' && !this.maximizable) await this.changeState('normal')
    if (windowState === 'normal' && !this.native) await this.keepWithinLimits()
  }

  /** Keeps the window within its size limits where there is no window manager that does so. */
  private async keepWithinLimits() {
    const { minWidth = 0, minHeight = 0, maxWidth = Infinity, maxHeight = Infinity, aspectRatio } = this.getLimits()
    const width = Math.min(Math.max(this.bounds.width, minWidth), maxWidth)
    const height = Math.min(Math.max(aspectRatio ? Math.round(width / aspectRatio) : this.bounds.height, minHeight), maxHeight)
    if (width !== this.bounds.width || height !== this.bounds.height) await this.sendBounds({ width, height })
  }

  private getLimits() {
    const { width, height, minWidth, minHeight, resizable, aspectRatio } = this.options
    if (resizable === false) return { minWidth: width, minHeight: height, maxWidth: width, maxHeight: height }
    return { minWidth, minHeight, aspectRatio }
  }

  private async showNative({ desktop, window }: NativeWindow) {
    const isMaximized = this.isMaximized()
    desktop.release(window)
    // While hidden, the window has lost its frame, and with it its position and state.
    await this.sendState('normal')
    if (this.hasPlace) await this.sendBounds(this.normalBounds)
    if (!this.maximizable) await desktop.forbidMaximize(window)
    await desktop.show(window, { ...this.getLimits(), isPlaced: this.hasPlace }, isMaximized)
    await this.waitForState((state) => state === (isMaximized ? 'maximized' : 'normal'))
    this.hasPlace = true
  }

  private async goThrough(states: State[]) {
    this.isChanging = true
    try {
      for (const state of states) await this.sendState(state)
    } finally {
      this.isChanging = false
    }
    await this.look()
  }

  private async sendState(windowState: State) {
    await this.requestState(windowState)
    await this.waitForState((state) => state === windowState)
  }

  private async requestState(windowState: State) {
    await this.browser.connection.send('Browser.setWindowBounds', { windowId: this.windowId, bounds: { windowState } })
  }

  /** Resolves when the window has reached a state, such as "maximized", or after the timeout. */
  private async waitForState(isReached: (state?: State) => boolean) {
    const deadline = Date.now() + CHANGE_TIMEOUT
    while (Date.now() < deadline && !isReached((await this.readBounds())?.windowState)) await sleep(10)
  }

  private async sendBounds({ x: left, y: top, width, height }: Partial<Rectangle>) {
    const bounds = { left, top, width, height }
    await this.browser.connection.send('Browser.setWindowBounds', { windowId: this.windowId, bounds })
  }

  /** Reads the window's bounds from the browser. Resolves with nothing if the window has just been closed. */
  private async readBounds(): Promise<Protocol.Browser.Bounds | undefined> {
    const answer = this.browser.connection.send('Browser.getWindowBounds', { windowId: this.windowId })
    return answer.then(
      ({ bounds }) => bounds,
      () => undefined,
    )
  }
}
