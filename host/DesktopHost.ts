import type { EventEmitter } from 'node:events'

/** The folders that the system keeps for every program. */
export type SystemFolder = 'appData' | 'home' | 'desktop' | 'downloads' | 'exe'

/** What the desktop tells the program, without a window being asked. */
export interface DesktopHostEvents {
  /** The last open window has closed, or the program that shows them has ended. */
  'window-all-closed': []
  /** The program was started again while it runs; the arguments are those of the second start. */
  'second-instance': [args: string[]]
  /** The system asks the program to open an address of its own scheme. */
  'open-url': [url: string]
  'window-created': [window: DesktopWindow]
  /** The system changed between light and dark colours. */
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
  /** The user's language, such as "en-GB". */
  getLocale(): string
  /** Settles once windows can be made. */
  whenReady(): Promise<void>
  quit(): void
  exit(code: number): void
  /** Starts the program again with these arguments once this process has ended. */
  relaunch(args: string[]): void

  /** Whether this is the only running launcher; if not, the running one has received this start's arguments. */
  requestSingleInstanceLock(): Promise<boolean>
  isDefaultProtocolClient(scheme: string): Promise<boolean>
  setAsDefaultProtocolClient(scheme: string): Promise<boolean>

  createWindow(options: WindowOptions): Promise<DesktopWindow>
  getWindows(): DesktopWindow[]

  /** Answers the requests that pages send; a page's request that is not answered here fails. */
  setRequestHandler(handler: PageRequestHandler): void

  showNotification(options: { title: string; body: string; onClick?: () => void }): Promise<void>
  createTray(options: TrayOptions): Promise<Tray | undefined>
  getGraphicsAdapters(): Promise<{ vendorId: number; deviceId: number; active: boolean }[]>
}

export interface WindowOptions {
  title: string
  url: string
  /** The bridge program that is installed into the window's page before the page runs. */
  bridge?: 'main' | 'browse' | 'monitor' | 'migration'
  width: number
  height: number
  x?: number
  y?: number
  minWidth?: number
  minHeight?: number
  resizable?: boolean
  maximizable?: boolean
  aspectRatio?: number
  icon?: string
  /** Whether to show the window as soon as its page stands; otherwise `show` does it. */
  show?: boolean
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
  /** The window was moved or resized; sent after the change. */
  'bounds-changed': []
  maximize: []
  unmaximize: []
  minimize: []
  restore: []
  focus: []
  blur: []
  /** The window is gone. It answers nothing from now on. */
  closed: []
  console: [message: ConsoleMessage]
}

export interface DesktopWindow extends EventEmitter<DesktopWindowEvents> {
  readonly id: string
  readonly title: string
  isDestroyed(): boolean
  isVisible(): boolean
  isMaximized(): boolean
  isMinimized(): boolean
  getBounds(): Promise<Rectangle>
  setBounds(bounds: Partial<Rectangle>): Promise<void>
  show(): Promise<void>
  hide(): Promise<void>
  focus(): Promise<void>
  close(): Promise<void>
  maximize(): Promise<void>
  unmaximize(): Promise<void>
  minimize(): Promise<void>
  restore(): Promise<void>
  flashFrame(on: boolean): Promise<void>
  setProgressBar(progress: number): Promise<void>
  openDevTools(): Promise<void>
  findInPage(text: string, options?: { forward?: boolean; findNext?: boolean }): Promise<void>
  stopFindInPage(): Promise<void>
  loadUrl(url: string): Promise<void>

  /** Sends a message to the page's bridge. Messages arrive in the order sent. */
  send(channel: string, ...args: unknown[]): void
  /** Answers the requests of this window's bridge. */
  setMessageHandler(handler: (channel: string, args: unknown[]) => Promise<unknown>): void
  /** Decides about every window that the page wants to open; nothing refuses it. */
  setWindowOpenHandler(handler: (request: WindowOpenRequest) => Partial<WindowOptions> | undefined): void
  /** Decides about every address that the page wants to go to. */
  setNavigationHandler(handler: (url: string) => boolean): void
}

export interface WindowOpenRequest {
  url: string
  frameName: string
  features: string
}

export interface PageRequest {
  url: string
  method: string
  headers: Record<string, string>
  body?: Buffer
}

export interface PageResponse {
  status: number
  headers: Record<string, string>
  body?: Buffer | string | NodeJS.ReadableStream
}

export type PageRequestHandler = (request: PageRequest) => Promise<PageResponse>

export interface DesktopTheme {
  /** Whether the system, or the forced source, shows dark colours. */
  readonly shouldUseDarkColors: boolean
  source: 'dark' | 'light' | 'system'
}

export interface FileFilter {
  name: string
  extensions: string[]
}

export interface OpenDialogOptions {
  title?: string
  defaultPath?: string
  filters?: FileFilter[]
  properties?: ('openFile' | 'openDirectory' | 'multiSelections' | 'createDirectory')[]
}

export interface SaveDialogOptions {
  title?: string
  defaultPath?: string
  filters?: FileFilter[]
}

export interface DesktopDialogs {
  showOpenDialog(options: OpenDialogOptions): Promise<{ canceled: boolean; filePaths: string[] }>
  showSaveDialog(options: SaveDialogOptions): Promise<{ canceled: boolean; filePath?: string }>
  showQuestion(options: { title: string; message: string; checkbox?: string; buttons: string[] }): Promise<{ response: number }>
}

export interface DesktopShellOperations {
  showItemInFolder(path: string): void
  /** An empty text when the system opened the path, otherwise what went wrong. */
  openPath(path: string): Promise<string>
  openExternal(url: string): Promise<void>
  writeShortcut(path: string, details: { target: string; args?: string; cwd?: string }): Promise<boolean>
}

export interface TrayMenuItem {
  label: string
  onClick(): void
}

export interface TrayOptions {
  icon: string
  tooltip: string
  menu: (TrayMenuItem | 'separator')[]
  onDoubleClick?: () => void
}

export interface Tray {
  update(options: Partial<TrayOptions>): void
  destroy(): void
}
