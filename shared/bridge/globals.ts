import type { LauncherAppManifest } from '../apps/LauncherAppManifest.ts'
import type { GameExit } from '../services/LaunchService.ts'
import type { PeerConnector, PeerServiceEvents } from '../services/PeerService.ts'
import type { ServiceKey } from '../services/ServiceKey.ts'
import type { DirectoryProblem, SetupPreset, MigrationProgress } from '../setup/gameDataFolder.ts'
import type { TaskBatch, TaskPayload } from '../tasks/taskPayloads.ts'
import type { FileDialogOptions, OpenDialogOptions } from '../windows/fileDialogs.ts'

// What the launcher installs into a window before its page runs: the page's only way to the main process.

interface Listenable<Events> {
  on<Name extends keyof Events>(event: Name, listener: EventListenerOf<Events, Name>): this
  once<Name extends keyof Events>(event: Name, listener: EventListenerOf<Events, Name>): this
  removeListener<Name extends keyof Events>(event: Name, listener: EventListenerOf<Events, Name>): this
}

type EventListenerOf<Events, Name extends keyof Events> = (...args: Events[Name] extends unknown[] ? Events[Name] : any[]) => void

/** The way to one service. */
export interface ServiceChannel<Methods = any, Events = any> extends Listenable<Events> {
  readonly key: string
  /**
   * Runs a method of the service with copies of the arguments. A shared state arrives as a copy that lives:
   * its mutations run in the main process, and every mutation that ran there is told to its listeners.
   * Keep the state as long as you listen to it.
   */
  call<Name extends keyof Methods & string>(
    method: Name,
    ...args: Methods[Name] extends (...args: infer Args) => unknown ? Args : any[]
  ): Methods[Name] extends (...args: any[]) => infer Result ? Promise<Awaited<Result>> : Promise<any>
}

export interface ServiceChannels {
  open<Methods, Events>(key: ServiceKey<Methods, Events>): ServiceChannel<Methods, Events>
}

interface TaskMonitorEvents {
  /** Tasks started or changed. Told twice a second at most, or at once when there is much to tell. */
  'task-update': [batch: TaskBatch]
}

/** Follows the long operations of the main process. */
export interface TaskMonitor extends Listenable<TaskMonitorEvents> {
  /** Asks for updates from now on, and gives the operations that are running. */
  subscribe(): Promise<TaskPayload[]>
  unsubscribe(): Promise<void>
  /** @param id the `uuid` of the operation's tasks; this and the following two concern all of them */
  pause(id: string): Promise<void>
  resume(id: string): Promise<void>
  cancel(id: string): Promise<void>
}

interface WindowControllerEvents {
  /** The window was maximised, or entered or left full screen; tells whether it fills the screen. */
  maximize: [isMaximized: boolean]
  /** The window was minimised; tells whether it was maximised. */
  minimize: [isMaximized: boolean]
}

/** Controls the page's own window, and what the desktop offers around it. */
export interface WindowController extends Listenable<WindowControllerEvents> {
  /** The system on which the launcher runs, as Node names it. The browser may tell of another one. */
  readonly platform: string
  /** Whether the desktop draws the window's frame with its buttons; the page then shows none of its own. */
  readonly hasSystemFrame: boolean
  minimize(): Promise<boolean>
  /** Maximises the window, or restores it when it is maximised. */
  maximize(): void
  hide(): Promise<boolean>
  show(): Promise<boolean>
  /** Closes the window; while a game runs it is only hidden. */
  close(): Promise<boolean>
  /** Closes the window, unless the user has it before them. */
  closeUnseen(): Promise<void>
  focus(): void
  /** Asks for the user's attention until the window gets the focus. */
  flashFrame(): void
  writeClipboard(text: string): Promise<void>
  /** Whether the page may listen to the microphone. */
  queryAudioPermission(): Promise<boolean>
  /** Brings the main window forward, from wherever it is, or opens it. So does the next one with its window. */
  openMainWindow(): Promise<void>
  openMultiplayerWindow(): Promise<void>
  /** How a game has failed before the main window could hear of it. It is told once. */
  takeUnheardFailure(): Promise<GameExit | undefined>
  showOpenDialog(options?: OpenDialogOptions): Promise<{ canceled: boolean; filePaths: string[] }>
  showSaveDialog(options?: FileDialogOptions): Promise<{ canceled: boolean; filePath?: string }>
  /** Where a file that the user dropped or chose lies on the disk. */
  getPathForFile(file: { readonly name: string }): Promise<string>
  findInPage(text: string, options?: { forward?: boolean; findNext?: boolean; matchCase?: boolean }): Promise<void>
  stopFindInPage(): Promise<void>
}

/** The first start, on which the user chooses where the games live. */
interface Bootstrap {
  preset(): Promise<SetupPreset>
  /** Answers with what is wrong with a folder that is to take the place of one that is out of reach. */
  bootstrap(gameDataFolder: string): Promise<DirectoryProblem | undefined>
}

/** Launcher pages that can be installed in place of the built-in one. Each is named by its address. */
interface AppsHost {
  /** The built-in one comes first. */
  getInstalledApps(): Promise<LauncherAppManifest[]>
  installApp(url: string): Promise<LauncherAppManifest>
  uninstallApp(url: string): Promise<void>
  getAppInfo(url: string): Promise<LauncherAppManifest>
  getDefaultApp(): Promise<string>
  /** Makes the page the default and shows it in a new main window. */
  bootAppByUrl(url: string): Promise<void>
  createShortcut(url: string): Promise<void>
}

/** The launch service's events, for the window that shows the game's log. */
interface GameMonitor {
  on(event: string, listener: (...args: any[]) => void): void
}

/** The move of the game data folder to another place. */
interface Migration {
  getProgress(): Promise<MigrationProgress>
  on(event: 'progress' | 'error', listener: (progress: MigrationProgress) => void): void
}

/** The connections to other players. Every call is passed on to the `PeerService`, and its events come back. */
export interface Multiplayer extends PeerConnector, Listenable<PeerServiceEvents> {}

declare global {
  interface Window {
    windowController: WindowController
    /** Absent in the migration window. */
    serviceChannels: ServiceChannels
    /** Only in the main window, and in windows that its pages open. */
    taskMonitor: TaskMonitor
    /** Only in the main window, and in windows that its pages open. */
    bootstrap: Bootstrap
    /** Only in the window in which launcher pages are installed. */
    appsHost: AppsHost
    /** Only in the window that shows the game's log. */
    gameMonitor: GameMonitor
    /** Only in the window that connects players. */
    multiplayer: Multiplayer
    /** Only in the migration window. */
    migration: Migration
  }
}
