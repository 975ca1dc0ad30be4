import type { EventEmitter } from 'node:events'
import type { FileDialogOptions, OpenDialogOptions } from '#shared/windows/fileDialogs'
import type { SystemProxy } from './system/proxy.ts'

/** The folders that the system keeps for every program. */
export type SystemFolder = 'appData' | 'home' | 'exe'
/** Those that users may move. */
export type UserFolder = 'desktop' | 'downloads'

/** What the desktop tells the program, without a window being asked. */
export interface DesktopHostEvents {
  /** The last open window has closed, or the program that shows them has ended. */
  'window-all-closed': []
  /** The program was started again while it runs; the arguments are those of the second start, without the program itself. */
  'second-instance': [args: string[]]
  /** The system asks the program to open an address of its own scheme. */
  'open-url': [url: string]
  /** The desktop has begun to open a window. This takes it a moment, in which the program has nothing to wait for. */
  'window-opening': []
  /** A window was made, by the program or by a page; its page has not run yet. */
  'window-created': [window: DesktopWindow]
  /** The system changed between light and dark colours, or the program forced one of them. */
  'theme-updated': []
}

/**
 * The desktop as the launcher sees it: windows that show web pages, and what the system offers around them.
 * Everything that knows how windows are really made lies behind this interface.
 */
export interface DesktopHost extends EventEmitter<DesktopHostEvents> {
  /** The version of the launcher. */
  readonly version: string
  readonly theme: DesktopTheme
  readonly dialogs: DesktopDialogs
  readonly shell: DesktopShellOperations

  getPath(folder: SystemFolder): string
  findUserFolder(folder: UserFolder): Promise<string>
  /** The user's language, such as "en-GB". */
  getLocale(): string
  getProxy(): Promise<SystemProxy>
  /** Settles once the desktop can be asked for anything. The first window may still take its time. */
  whenReady(): Promise<void>
  /** Closes every window, then ends the process with code 0. */
  quit(): void
  /** Ends the process at once. */
  exit(code: number): void
  /** Starts the program again with these arguments (without program and script) once this process has ended. */
  relaunch(args: string[]): void

  /** Whether this is the only running launcher; if not, the running one has received this start's arguments. */
  requestSingleInstanceLock(): Promise<boolean>
  /** From now on, another start waits until this process has ended, and takes its place. */
  refuseOtherStarts(): void
  isDefaultProtocolClient(scheme: string): Promise<boolean>
  setAsDefaultProtocolClient(scheme: string): Promise<boolean>

  /**
   * Makes a window and starts to load its page.
   * Listeners added right after this settles miss no event of the window.
   */
  createWindow(options: WindowOptions): Promise<DesktopWindow>
  getWindows(): DesktopWindow[]
  /** The places of the displays, in the coordinates of window bounds. */
  getDisplays(): Promise<Rectangle[]>

  /** Answers the requests that pages send to http and https; a request that is not answered here fails. */
  setRequestHandler(handler: PageRequestHandler): void

  showNotification(options: NotificationOptions): Promise<void>
  /** The launcher's icon in the system tray; nothing on a desktop without one. */
  createTray(options: TrayOptions): Promise<Tray | undefined>
  writeClipboard(text: string): Promise<void>
  getGraphicsAdapters(): Promise<{ vendorId: number; deviceId: number; active: boolean }[]>
  isOnBatteryPower(): Promise<boolean>
}

/** The programs that can be installed into a window's page before the page runs. */
type BridgeKind = 'main' | 'browse' | 'monitor' | 'multiplayer' | 'migration' | 'optifine'

export interface WindowOptions {
  title: string
  url: string
  /** The bridge that the page gets, as long as the page is one of the same origin as `url`. */
  bridge?: BridgeKind
  width: number
  height: number
  x?: number
  y?: number
  minWidth?: number
  minHeight?: number
  resizable?: boolean
  maximizable?: boolean
  /** Width divided by height, kept while the user resizes the window. */
  aspectRatio?: number
  /** A picture file. */
  icon?: string
  /** Whether the window opens maximized; its width and height are those it returns to. */
  maximized?: boolean
  /** False keeps the window hidden until `show`; otherwise it shows itself as soon as its page stands. */
  show?: boolean
  userAgent?: string

  /** Answers a request of the page's bridge. A failure reaches the page as an error with the same fields. */
  onMessage?(channel: string, args: unknown[], window: DesktopWindow): unknown
  /** Decides about a window that the page wants to open: its options, or nothing to refuse it. */
  onWindowOpen?(request: WindowOpenRequest, window: DesktopWindow): Omit<WindowOptions, 'url'> | undefined
  /** Whether the page may go to another address. Without this it may. */
  onNavigate?(url: string, window: DesktopWindow): boolean
}

export interface WindowOpenRequest {
  url: string
  frameName: string
  features: string
}

export interface Rectangle {
  x: number
  y: number
  width: number
  height: number
}

export interface ConsoleMessage {
  level: 'debug' | 'info' | 'warning' | 'error'
  text: string
}

export interface DesktopWindowEvents {
  /** The page stands and the window can be shown. */
  'ready-to-show': []
  /** A page begins in the window, the first one or another: whatever the page before it held is gone. */
  'page-started': []
  /** The window was moved or resized; sent after the change. */
  'bounds-changed': []
  maximize: []
  unmaximize: []
  'enter-full-screen': []
  'leave-full-screen': []
  minimize: []
  restore: []
  focus: []
  blur: []
  /** The window is gone. It answers nothing from now on. */
  closed: []
  console: [message: ConsoleMessage]
}

/** When the user closes it while its page still has something to do (`beforeunload`), it is only hidden. The page closes it then. */
export interface DesktopWindow extends EventEmitter<DesktopWindowEvents> {
  readonly id: string
  readonly title: string
  readonly maximizable: boolean
  isDestroyed(): boolean
  isVisible(): boolean
  isFocused(): boolean
  isMaximized(): boolean
  isMinimized(): boolean
  isFullScreen(): boolean
  getBounds(): Promise<Rectangle>
  setBounds(bounds: Partial<Rectangle>): Promise<void>
  /** Shows a hidden window; brings a visible one forward. */
  show(): Promise<void>
  hide(): Promise<void>
  focus(): Promise<void>
  /** Closes the window, whatever its page has still to do. */
  close(): Promise<void>
  maximize(): Promise<void>
  unmaximize(): Promise<void>
  minimize(): Promise<void>
  /** Brings a minimized window back as it was. */
  restore(): Promise<void>
  setFullScreen(on: boolean): Promise<void>
  /** Asks for the user's attention until turned off or until the window gets the focus. */
  flashFrame(on: boolean): Promise<void>
  /** Shows a part of 1 on the window's taskbar entry; a number below 0 removes it. */
  setProgressBar(progress: number): Promise<void>
  openDevTools(): Promise<void>
  findInPage(text: string, options?: { forward?: boolean; findNext?: boolean; matchCase?: boolean }): Promise<void>
  stopFindInPage(): Promise<void>
  /** Whether the page may listen to the microphone; asks the user where the system wants that. */
  requestMicrophone(): Promise<boolean>
  loadUrl(url: string): Promise<void>

  /** Sends a message to the page's bridge. Messages arrive in the order sent; without a bridge they are lost. */
  send(channel: string, ...args: unknown[]): void
}

export interface PageRequest {
  /** Whether the window's own page asks. Otherwise it is a page that it embeds, which may be anybody's. */
  isFromWindow: boolean
  url: string
  method: string
  headers: Record<string, string>
  body?: Buffer
  /** Tells that the answer is wanted no more. Once the page reads it, the end of its stream tells that. */
  signal?: AbortSignal
}

export interface PageResponse {
  status: number
  headers: Record<string, string>
  /** A file is best given as the stream that `createReadStream` makes: then only the part the page asks for is read. */
  body?: Uint8Array | string | NodeJS.ReadableStream
}

export type PageRequestHandler = (request: PageRequest) => Promise<PageResponse>

export interface DesktopTheme {
  /** Whether the system, or the forced source, shows dark colours. */
  readonly shouldUseDarkColors: boolean
  source: 'dark' | 'light' | 'system'
}

export interface QuestionOptions {
  title: string
  message: string
  /** The first button refuses, the second agrees. */
  buttons: [refuse: string, agree: string]
}

/** The system's own dialogs. Given a window, a dialog stays above it. */
export interface DesktopDialogs {
  showOpenDialog(options: OpenDialogOptions, parent?: DesktopWindow): Promise<{ canceled: boolean; filePaths: string[] }>
  showSaveDialog(options: FileDialogOptions, parent?: DesktopWindow): Promise<{ canceled: boolean; filePath?: string }>
  /** The chosen button's place; 0 when the dialog was closed. */
  showQuestion(options: QuestionOptions, parent?: DesktopWindow): Promise<{ response: number }>
}

export interface DesktopShellOperations {
  showItemInFolder(path: string): void
  /** An empty text when the system opened the path, otherwise what went wrong. */
  openPath(path: string): Promise<string>
  openExternal(url: string): Promise<void>
  /** Writes a file that starts this program again. Answers whether it did. */
  writeShortcut(path: string, options: ShortcutOptions): Promise<boolean>
}

export interface ShortcutOptions {
  /** What the program is started with. */
  args?: string[]
  /** A picture file. */
  icon?: string
}

export interface NotificationOptions {
  title: string
  body: string
  icon?: string
  onClick?: () => void
}

interface TrayMenuItem {
  label: string
  enabled?: boolean
  onClick(): void
}

export interface TrayOptions {
  icon: string
  tooltip: string
  menu: (TrayMenuItem | 'separator')[]
}

export interface Tray {
  update(options: Partial<TrayOptions>): void
  destroy(): void
}
