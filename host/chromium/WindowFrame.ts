import { EventEmitter } from 'node:events'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Protocol } from 'puppeteer-core'
import type { DesktopWindowEvents, Rectangle, WindowOptions } from '../DesktopHost.ts'
import type { X11Desktop } from '../x11/X11Desktop.ts'
import type { Browser } from './Browser.ts'

/** The desktop's own hold on a window, where there is one. */
export interface NativeWindow {
  desktop: X11Desktop
  window: number
}

type FrameOptions = Pick<
  WindowOptions,
  'x' | 'y' | 'width' | 'height' | 'minWidth' | 'minHeight' | 'resizable' | 'maximizable' | 'aspectRatio' | 'maximized' | 'show'
>

type State = Protocol.Browser.WindowState

/** A window on its way to another state is for a moment in neither. */
const SETTLE_TIME = 50

/** How long a window manager may take to follow a wish; some never follow. */
const CHANGE_TIMEOUT = 1000

/**
 * Where a window lies on the desktop, how large it is, and whether it is seen. Browsers report no change of this, so
 * that `lookSoon` must be called whenever something may have changed.
 */
export class WindowFrame extends EventEmitter<DesktopWindowEvents> {
  readonly maximizable: boolean
  private state: State = 'normal'
  /** The state that a minimized window returns to. */
  private restoredState: State = 'normal'
  private bounds: Rectangle
  /** The place and size that a window returns to when it is no longer maximized. */
  private normalBounds: Rectangle
  private hasPlace: boolean
  private hidden = false
  private focused = false
  private lookTimer?: NodeJS.Timeout
  /** Whether the window is on its way through states that nobody needs to hear of. */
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

  /** Gives the new window its size and place. Where it can be kept out of sight, it gets its place with `show`. */
  async place() {
    const { width, height, maximized, show } = this.options
    await this.sendBounds(this.hasPlace && !this.native ? this.normalBounds : { width, height })
    if (this.native) {
      this.hidden = true
      this.state = maximized ? 'maximized' : 'normal'
    } else if (show === false) await this.hide()
    else if (maximized) await this.changeState('maximized')
  }

  /** Takes a new window off the screen that is not to be shown yet. */
  putAway() {
    this.native?.desktop.release(this.native.window)
  }

  async getBounds(): Promise<Rectangle> {
    await this.look()
    return this.bounds
  }

  async setBounds(bounds: Partial<Rectangle>) {
    // The browser refuses to move a window that is not in its normal state.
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
    this.hidden = true
    if (this.native) this.native.desktop.hide(this.native.window)
    // Where a window cannot be hidden, it is at least out of the way.
    else await this.sendState('minimized')
  }

  async changeState(state: State) {
    if (state === this.state) return
    // The browser changes between special states only by way of the normal one.
    const isDirect = this.state === 'normal' || state === 'normal' || state === 'minimized'
    await this.goThrough(isDirect ? [state] : ['normal', state])
  }

  async restore() {
    if (this.state !== 'minimized') return
    const { restoredState } = this
    await this.requestState('normal')
    // Most desktops bring a window back as it was, which need not be the normal state.
    await this.waitForState((state) => state !== 'minimized')
    await this.look()
    await this.changeState(restoredState)
  }

  setFocused(focused: boolean) {
    if (focused === this.focused) return
    this.focused = focused
    this.emit(focused ? 'focus' : 'blur')
  }

  /** Looks at the window once it has come to rest. A window that is dragged reports many changes. */
  lookSoon() {
    this.lookTimer ??= setTimeout(() => {
      this.lookTimer = undefined
      if (!this.isChanging) this.look().catch(() => {})
    }, SETTLE_TIME)
  }

  /** Asks the browser where the window is now, and tells what has changed. */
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
    // Not every window manager cares for the wish not to be maximized.
    if (windowState === 'maximized' && !this.maximizable) await this.changeState('normal')
    if (windowState === 'normal' && !this.native) await this.keepWithinLimits()
  }

  /** Window managers keep these limits themselves once they know them; elsewhere the window springs back. */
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
    // While it was hidden, the window lost its frame, and with it its place and state.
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

  /** Settles once the window has come to such a state, or has been given the time for it. */
  private async waitForState(isReached: (state?: State) => boolean) {
    const deadline = Date.now() + CHANGE_TIMEOUT
    while (Date.now() < deadline && !isReached((await this.readBounds())?.windowState)) await sleep(10)
  }

  private async sendBounds({ x: left, y: top, width, height }: Partial<Rectangle>) {
    const bounds = { left, top, width, height }
    await this.browser.connection.send('Browser.setWindowBounds', { windowId: this.windowId, bounds })
  }

  /** Nothing for a window that has just been closed. */
  private async readBounds(): Promise<Protocol.Browser.Bounds | undefined> {
    const answer = this.browser.connection.send('Browser.getWindowBounds', { windowId: this.windowId })
    return answer.then(
      ({ bounds }) => bounds,
      () => undefined,
    )
  }
}
