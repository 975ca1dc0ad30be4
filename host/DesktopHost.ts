import type { EventEmitter } from 'node:events'
import type { FileDialogOptions, OpenDialogOptions } from '#shared/windows/fileDialogs'
import type { SystemProxy } from './system/proxy.ts'

/** Folders of the system that stay in one place. */
export type SystemFolder = 'appData' | 'home' | 'exe'
/** Folders that users can move to another place. */
export type UserFolder = 'desktop' | 'downloads'

export interface DesktopHostOptions {
  /** Name of the launcher's data folder. The desktop also groups the launcher's windows by this name. */
  name: string
  /** Name of the launcher that users see. */
  title: string
  version: string
  /** Origin of the launcher's own pages. The browser gives them the features that are otherwise reserved for https. */
  trustedOrigin: string
  /** URL prefix of all files that never change. The browser may cache these. */
  lastingFiles: string
  /** Folder of the scripts that the launcher runs in its pages. Default: the folder `bridge` beside that of the main program. */
  pageProgramFolder?: string
}

/** Events of the whole desktop. Those of a single window are `DesktopWindowEvents`. */
export interface DesktopHostEvents {
  /** The last open window has closed, or the program that shows the windows has ended. */
  'window-all-closed': []
  /** The program was started again while it runs; the arguments are those of the second start, without the program itself. */
  'second-instance': [args: string[]]
  /** The system asks the launcher to open an address of the launcher's own URL scheme. */
  'open-url': [url: string]
  /** A window is being opened. This takes a moment, in which the launcher can do other work. */
  'window-opening': []
  /** A window was created, by the launcher or by a page. Its page has not run yet. */
  'window-created': [window: DesktopWindow]
  /** The system changed between light and dark colours, or the program forced one of them. */
  'theme-updated': []
}

/**
 * Interface to the desktop: windows that show web pages, dialogs, the tray and more. Code outside `host/` does not know that a
 * browser makes the windows.
 */
export interface DesktopHost extends EventEmitter<DesktopHostEvents> {
  readonly version: string
  readonly theme: DesktopTheme
  readonly dialogs: DesktopDialogs
  readonly shell: DesktopShellOperations

  getPath(folder: SystemFolder): string
  findUserFolder(folder: UserFolder): Promise<string>
  /** The user's language, such as "en-GB". */
  getLocale(): string
  getProxy(): Promise<SystemProxy>
  /** Resolves when all other methods can be called. The first window may still take a moment to open. */
  whenReady(): Promise<void>
  /** Closes every window, then ends the process with code 0. */
  quit(): void
  /** Ends the process at once. */
  exit(code: number): void
  /** Starts the program again with these arguments (without program and script) once this process has ended. */
  relaunch(args: string[]): void

  /** Resolves with true if no other launcher is running. Otherwise, the running one has received this start's arguments. */
  requestSingleInstanceLock(): Promise<boolean>
  /** From now on, a second start of the launcher waits until this process has ended, and then runs in its place. */
  refuseOtherStarts(): void
  isDefaultProtocolClient(scheme: string): Promise<boolean>
  setAsDefaultProtocolClient(scheme: string): Promise<boolean>

  /** A listener that is added right after this resolves misses no event of the window. */
  createWindow(options: WindowOptions): Promise<DesktopWindow>
  getWindows(): DesktopWindow[]
  /** Bounds of the displays, in the same coordinates as the bounds of windows. */
  getDisplays(): Promise<Rectangle[]>

  /** Sets the function that answers all http and https requests of pages. If it fails, the page's request fails. */
  setRequestHandler(handler: PageRequestHandler): void

  showNotification(options: NotificationOptions): Promise<void>
  /** Shows an icon in the desktop's tray. Resolves with nothing if the desktop has none. */
  createTray(options: TrayOptions): Promise<Tray | undefined>
  writeClipboard(text: string): Promise<void>
  getGraphicsAdapters(): Promise<{ vendorId: number; deviceId: number; active: boolean }[]>
  isOnBatteryPower(): Promise<boolean>
}

/** Scripts of `bridge/` that can run in a window's page, before the page's own scripts. */
type BridgeKind = 'main' | 'browse' | 'monitor' | 'multiplayer' | 'migration' | 'optifine'

export interface WindowOptions {
  title: string
  url: string
  /** Bridge that the window's page gets. Pages of another origin than that of `url` get none. */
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
  icon?: string
  /** Opens the window maximized. `width` and `height` are the size that it returns to. */
  maximized?: boolean
  /** False keeps the window hidden until `show()` is called. Otherwise the window appears when its page is ready. */
  show?: boolean
  userAgent?: string

  /** Answers a request of the page's bridge. An error reaches the page with the same fields. */
  onMessage?(channel: string, args: unknown[], window: DesktopWindow): unknown
  /** Called when the page wants to open a window. Returns the window's options, or nothing to refuse it. */
  onWindowOpen?(request: WindowOpenRequest, window: DesktopWindow): Omit<WindowOptions, 'url'> | undefined
  /** Whether the page may navigate to another address. Default: always. */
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
  'ready-to-show': []
  /** A page starts to load in the window, the first one or another. */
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
  /** The window is closed. Its methods no longer work. */
  closed: []
  console: [message: ConsoleMessage]
}

/** If the user closes the window while its page still works (`beforeunload`), it is only hidden. The page closes it later. */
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
  /** Closes the window, even if its page wants to stay open (`beforeunload`). */
  close(): Promise<void>
  maximize(): Promise<void>
  unmaximize(): Promise<void>
  minimize(): Promise<void>
  /** Returns a minimized window to its previous state. */
  restore(): Promise<void>
  setFullScreen(on: boolean): Promise<void>
  /** Asks for the user's attention until turned off, or until the window has the focus. */
  flashFrame(on: boolean): Promise<void>
  /** Shows the progress, from 0 to 1, on the window's taskbar entry. A negative number removes it. */
  setProgressBar(progress: number): Promise<void>
  openDevTools(): Promise<void>
  findInPage(text: string, options?: { forward?: boolean; matchCase?: boolean }): Promise<void>
  stopFindInPage(): Promise<void>
  /** Whether the page may listen to the microphone; asks the user where the system wants that. */
  requestMicrophone(): Promise<boolean>
  loadUrl(url: string): Promise<void>

  /** Sends a message to the page's bridge. Messages arrive in the order sent. Without a bridge they are lost. */
  send(channel: string, ...args: unknown[]): void
}

export interface PageRequest {
  /** True for the window's own page. False for a page embedded in it, which may come from any website. */
  isFromWindow: boolean
  url: string
  method: string
  headers: Record<string, string>
  body?: Buffer
  /** Aborted when the page no longer wants the answer. Once the page reads the answer, its stream is closed instead. */
  signal?: AbortSignal
}

export interface PageResponse {
  status: number
  headers: Record<string, string>
  /**
   * Body of the answer. Pass a file as the stream that `createReadStream` returns: then only the range that the page asks for is
   * read.
   */
  body?: Uint8Array | string | NodeJS.ReadableStream
}

export type PageRequestHandler = (request: PageRequest) => Promise<PageResponse>

export interface DesktopTheme {
  /** Whether dark colours are shown, because of `source` or the system's setting. */
  readonly shouldUseDarkColors: boolean
  source: 'dark' | 'light' | 'system'
}

export interface QuestionOptions {
  title: string
  message: string
  /** Texts of the two buttons. The first button refuses, the second agrees. */
  buttons: [refuse: string, agree: string]
}

/** The system's own dialogs. A dialog with a parent window stays above it. */
export interface DesktopDialogs {
  showOpenDialog(options: OpenDialogOptions, parent?: DesktopWindow): Promise<{ canceled: boolean; filePaths: string[] }>
  showSaveDialog(options: FileDialogOptions, parent?: DesktopWindow): Promise<{ canceled: boolean; filePath?: string }>
  /** Asks the user a question. Resolves with the index of the chosen button, or 0 if the dialog was closed. */
  showQuestion(options: QuestionOptions, parent?: DesktopWindow): Promise<{ response: number }>
}

export interface DesktopShellOperations {
  showItemInFolder(path: string): void
  /** Opens a file or folder with the system's program for it. Resolves with an error message, or an empty text on success. */
  openPath(path: string): Promise<string>
  openExternal(url: string): Promise<void>
  /** Creates a shortcut to the launcher. Resolves with whether that worked. */
  writeShortcut(path: string, options: ShortcutOptions): Promise<boolean>
}

export interface ShortcutOptions {
  args?: string[]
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
