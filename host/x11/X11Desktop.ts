import { EventEmitter, on, once } from 'node:events'
import { readFile } from 'node:fs/promises'
import { setTimeout as sleep } from 'node:timers/promises'
import { promisify } from 'node:util'
import x11, { type Client, type Event } from 'x11'
import { PROFILE_FLAG } from '../chromium/Browser.ts'
import type { Rectangle } from '../DesktopHost.ts'

/** Position and size limits of a window for the window manager, in the units of window bounds. */
interface SizeHints {
  /** Whether the launcher has set the position. Otherwise the window manager chooses one. */
  isPlaced: boolean
  minWidth?: number
  minHeight?: number
  maxWidth?: number
  maxHeight?: number
  /** Width divided by height. */
  aspectRatio?: number
}

/** Position of a window, in physical pixels. */
interface Place {
  x: number
  y: number
}

interface X11DesktopEvents {
  /** A window was moved, resized, minimized, maximized or restored. */
  changed: [window: number]
  shown: [window: number]
  /** The window of a new page exists. It is not visible yet. */
  arrived: []
}

/** Timeout for a new page's X11 window, in ms. Normally it exists before the page. On Wayland there may be none. */
const ARRIVAL_TIMEOUT = process.env.WAYLAND_DISPLAY ? 300 : 5000
const SHOW_TIMEOUT = 5000

/** Atoms with numbers that X11 defines. */
const STRING = 31
const RESOURCE_MANAGER = 23
const WM_NORMAL_HINTS = 40
const WM_SIZE_HINTS = 41
const WM_CLASS = 67
const ATOM = 4
const CARDINAL = 6

/**
 * Places, hides and activates windows over X11, as browsers cannot. New windows of pages are kept out of sight until `show` is
 * called.
 */
export class X11Desktop extends EventEmitter<X11DesktopEvents> {
  private readonly arrivals: number[] = []
  /** New windows that are kept out of sight, with the position that the browser gave them. */
  private readonly caught = new Map<number, Place>()
  /** Windows that the window manager has given a frame. */
  private readonly framed = new Set<number>()
  private readonly atoms = new Map<string, Promise<number>>()

  private constructor(
    private readonly client: Client,
    private readonly root: number,
    private readonly screen: Rectangle,
    private readonly windowClass: string,
    private readonly profile: string,
  ) {
    super()
    client.ChangeWindowAttributes(root, { eventMask: x11.eventMask.SubstructureNotify })
    client.on('event', (event) => this.follow(event))
    // A window may be closed before a request about it arrives.
    client.on('error', () => {})
  }

  /**
   * Connects to the X server, if there is one.
   * @param windowClass name by which the desktop groups the browser's windows
   * @param profile profile folder of the browser, to tell its windows from those of another launcher's browser
   */
  static async connect(windowClass: string, profile: string): Promise<X11Desktop | undefined> {
    if (process.platform !== 'linux' || !process.env.DISPLAY) return undefined
    try {
      const { client, screen } = await promisify(x11.createClient)()
      const { root, pixel_width: width, pixel_height: height } = screen[0]
      return new X11Desktop(client, root, { x: 0, y: 0, width, height }, windowClass, profile)
    } catch {
      return undefined
    }
  }

  close() {
    this.client.terminate()
  }

  /** Resolves with the window of the page that has just opened, or with nothing if the browser does not use X11. */
  async takeArrival(): Promise<number | undefined> {
    if (!this.arrivals.length) await once(this, 'arrived', { signal: AbortSignal.timeout(ARRIVAL_TIMEOUT) }).catch(() => {})
    const window = this.arrivals.shift()
    if (window) {
      const { StructureNotify, PropertyChange } = x11.eventMask
      this.client.ChangeWindowAttributes(window, { eventMask: StructureNotify | PropertyChange })
    }
    return window
  }

  /** Turns a new window that was kept out of sight into an ordinary hidden window. */
  release(window: number) {
    const place = this.caught.get(window)
    if (!place) return
    this.caught.delete(window)
    // Without a background, the window does not flash in the desktop's colours before its page is drawn.
    this.client.ChangeWindowAttributes(window, { overrideRedirect: false, backgroundPixmap: 0 })
    this.client.UnmapWindow(window)
    this.client.ConfigureWindow(window, place)
  }

  async show(window: number, hints: SizeHints, isMaximized: boolean) {
    this.setSizeHints(window, hints)
    // Window managers forget the state of a hidden window, and read this property when the window is shown.
    const states = isMaximized ? ['_NET_WM_STATE_MAXIMIZED_VERT', '_NET_WM_STATE_MAXIMIZED_HORZ'] : []
    this.client.ChangeProperty(0, window, await this.getAtom('_NET_WM_STATE'), ATOM, 32, await this.getAtoms(states))
    const shown = this.whenShown(window)
    this.client.MapWindow(window)
    await shown
  }

  hide(window: number) {
    this.client.UnmapWindow(window)
    // ICCCM, section 4.1.4: this event tells the window manager that the window is hidden, not minimized.
    const { SubstructureNotify, SubstructureRedirect } = x11.eventMask
    const event = { name: 'UnmapNotify', event: this.root, wid: window, fromConfigure: false }
    this.client.SendEvent(this.root, false, SubstructureNotify | SubstructureRedirect, event)
  }

  /** Brings a window forward, even while the user works with another program. */
  async activate(window: number) {
    const asUser = 2
    await this.tellWindowManager(window, await this.getAtom('_NET_ACTIVE_WINDOW'), [asUser, 0, 0])
  }

  async demandAttention(window: number, on: boolean) {
    const [state, attention] = await this.getAtoms(['_NET_WM_STATE', '_NET_WM_STATE_DEMANDS_ATTENTION'])
    await this.tellWindowManager(window, state, [on ? 1 : 0, attention, 0, 1])
  }

  async forbidMaximize(window: number) {
    const motifHints = await this.getAtom('_MOTIF_WM_HINTS')
    const onlyFunctions = 1
    const [resize, move, minimize, close] = [2, 4, 8, 32]
    this.client.ChangeProperty(0, window, motifHints, motifHints, 32, [onlyFunctions, resize | move | minimize | close, 0, 0, 0])
  }

  async getDisplays(): Promise<Rectangle[]> {
    const xinerama = await promisify(this.client.require)
      .call(this.client, 'xinerama')
      .catch(() => undefined)
    const screens = xinerama ? await promisify(xinerama.QueryScreens)() : []
    const scale = await this.getScale()
    return (screens.length ? screens : [this.screen]).map(({ x, y, width, height }) => ({
      x: x / scale,
      y: y / scale,
      width: width / scale,
      height: height / scale,
    }))
  }

  /** Sends a message about a window. Resolves when it is sent, so that the browser's next message cannot overtake it. */
  private tellWindowManager(window: number, type: number, data: number[]): Promise<void> {
    return new Promise((resolve) => this.client.SendClientMessage(this.root, window, type, 32, data, () => resolve()))
  }

  /** Resolves when the window manager has shown a window. Until then, it ignores messages about the window. */
  private async whenShown(window: number) {
    try {
      for await (const [shown] of on(this, 'shown', { signal: AbortSignal.timeout(SHOW_TIMEOUT) })) {
        if (shown === window) return
      }
    } catch {
      // There may be no window manager.
    }
  }

  private async setSizeHints(window: number, hints: SizeHints) {
    const scale = await this.getScale()
    const toPixels = (length = 0) => Math.round(length * scale)
    const { isPlaced, minWidth, minHeight, maxWidth, maxHeight, aspectRatio } = hints
    const [userPosition, minSize, maxSize, aspect, gravity] = [1, 16, 32, 128, 512]
    const flags =
      gravity | (isPlaced ? userPosition : 0) | (minWidth || minHeight ? minSize : 0) | (maxWidth || maxHeight ? maxSize : 0) | (aspectRatio ? aspect : 0)
    const ratio = aspectRatio ? [Math.round(aspectRatio * 10_000), 10_000] : [0, 0]
    // The browser's window positions do not include the frame.
    const staticGravity = 10
    this.client.ChangeProperty(0, window, WM_NORMAL_HINTS, WM_SIZE_HINTS, 32, [
      flags,
      ...[0, 0, 0, 0],
      ...[toPixels(minWidth), toPixels(minHeight), toPixels(maxWidth), toPixels(maxHeight)],
      ...[0, 0],
      ...[...ratio, ...ratio],
      ...[0, 0],
      staticGravity,
    ])
  }

  private follow(event: Event) {
    const { name, wid: window } = event
    if (name === 'CreateNotify' && !event.overrideRedirect) void this.catchPageWindow(window, event)
    else if (name === 'ReparentNotify') {
      if (event.parent === this.root) this.framed.delete(window)
      else this.framed.add(window)
      // The window manager was faster than `catchPageWindow`, and the window was visible for a moment.
      if (this.framed.has(window) && this.caught.has(window)) {
        this.release(window)
        this.hide(window)
      }
    } else if (name === 'DestroyNotify') {
      this.caught.delete(window)
      this.framed.delete(window)
      if (this.arrivals.includes(window)) this.arrivals.splice(this.arrivals.indexOf(window), 1)
    } else if (['ConfigureNotify', 'PropertyNotify', 'MapNotify', 'UnmapNotify'].includes(name)) {
      this.emit('changed', window)
      if (name === 'MapNotify') this.emit('shown', window)
    }
  }

  /** Keeps a page's window out of sight until the page is ready. The browser shows it about 100 ms after creating it. */
  private async catchPageWindow(window: number, { x, y }: Place) {
    for (let attempt = 0; attempt < 100; attempt++) {
      const [name, windowClass] = (await this.getText(window, WM_CLASS)).split('\0')
      if (!windowClass) {
        await sleep(5)
        continue
      }
      const role = await this.getText(window, await this.getAtom('WM_WINDOW_ROLE'))
      // Dialogs have other roles. The name of the developer tools' window contains the profile's path in parentheses.
      if (windowClass !== this.windowClass || role !== 'pop-up' || name.includes('(')) return
      if (await this.isOfOtherBrowser(window)) return
      if (this.framed.has(window)) this.hide(window)
      else {
        this.caught.set(window, { x, y })
        // The window manager ignores windows with this flag, so there is no frame or taskbar entry for a moment.
        this.client.ChangeWindowAttributes(window, { overrideRedirect: true })
        // One pixel stays visible in the corner of the screen, as browsers do not paint windows that are completely hidden.
        this.client.ConfigureWindow(window, { x: this.screen.width - 1, y: this.screen.height - 1 })
      }
      this.arrivals.push(window)
      this.emit('arrived')
      return
    }
  }

  /** Whether the browser of another launcher has created the window. If that is unknown, as with a browser in a container: no. */
  private async isOfOtherBrowser(window: number): Promise<boolean> {
    const processId = await this.getProperty(window, await this.getAtom('_NET_WM_PID'), CARDINAL)
    if (!processId?.length) return false
    const command = await readFile(`/proc/${processId.readUInt32LE()}/cmdline`, 'utf8').catch(() => '')
    const profile = command.split('\0').find((word) => word.startsWith(PROFILE_FLAG))
    return !!profile && profile !== PROFILE_FLAG + this.profile
  }

  /** Number of physical pixels for each CSS pixel. */
  private async getScale(): Promise<number> {
    const resources = await this.getText(this.root, RESOURCE_MANAGER)
    const dotsPerInch = Number(/^Xft\.dpi:\s*(\d+)/m.exec(resources)?.[1] ?? 96)
    return dotsPerInch / 96
  }

  private async getText(window: number, property: number): Promise<string> {
    return String((await this.getProperty(window, property, STRING)) ?? '')
  }

  private getProperty(window: number, property: number, type: number): Promise<Buffer | undefined> {
    return new Promise((resolve) => {
      this.client.GetProperty(0, window, property, type, 0, 10_000, (error, value) => resolve(error ? undefined : value.data))
    })
  }

  private getAtom(name: string): Promise<number> {
    let atom = this.atoms.get(name)
    if (!atom) {
      atom = promisify(this.client.InternAtom).call(this.client, false, name) as Promise<number>
      this.atoms.set(name, atom)
    }
    return atom
  }

  private getAtoms(names: string[]): Promise<number[]> {
    return Promise.all(names.map((name) => this.getAtom(name)))
  }
}
