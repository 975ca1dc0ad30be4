import type { LauncherAppManifest } from '../apps/LauncherAppManifest.ts'
import type { GameExit } from '../services/LaunchService.ts'
import type { PeerConnector, PeerServiceEvents } from '../services/PeerService.ts'
import type { ServiceKey } from '../services/ServiceKey.ts'
import type { DirectoryProblem, SetupPreset, MigrationProgress } from '../setup/gameDataFolder.ts'
import type { TaskBatch, TaskPayload } from '../tasks/taskPayloads.ts'
import type { FileDialogOptions, OpenDialogOptions } from '../windows/fileDialogs.ts'

// Objects that the launcher adds to a window before its page runs. Pages reach the main process only through them.

interface Listenable<Events> {
  on<Name extends keyof Events>(event: Name, listener: EventListenerOf<Events, Name>): this
  once<Name extends keyof Events>(event: Name, listener: EventListenerOf<Events, Name>): this
  removeListener<Name extends keyof Events>(event: Name, listener: EventListenerOf<Events, Name>): this
}

type EventListenerOf<Events, Name extends keyof Events> = (...args: Events[Name] extends unknown[] ? Events[Name] : any[]) => void

export interface ServiceChannel<Methods = any, Events = any> extends Listenable<Events> {
  readonly key: string
  /**
   * Runs a method of the service with copies of the arguments. A shared state arrives as a live copy: its mutations run in the
   * main process, and reach the copy's listeners from there. Keep a reference to the state as long as you listen to it.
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
  /** Tasks that started or changed. Sent at most twice a second, or at once when there are many. */
  'task-update': [batch: TaskBatch]
}

export interface TaskMonitor extends Listenable<TaskMonitorEvents> {
  /** Starts sending this window the changes of tasks, and returns the tasks that are running. */
  subscribe(): Promise<TaskPayload[]>
  unsubscribe(): Promise<void>
  /** @param id the `uuid` that all tasks of one operation share; `pause`, `resume` and `cancel` apply to all of them */
  pause(id: string): Promise<void>
  resume(id: string): Promise<void>
  cancel(id: string): Promise<void>
}

interface WindowControllerEvents {
  /** The window was maximised or restored, or entered or left full screen. The value tells whether it fills the screen now. */
  maximize: [isMaximized: boolean]
  /** The window was minimised. The value tells whether it was maximised before. */
  minimize: [isMaximized: boolean]
}

/** Controls the page's own window, and gives access to the clipboard, file dialogs and the other windows. */
export interface WindowController extends Listenable<WindowControllerEvents> {
  /** `process.platform` of the launcher. The browser's user agent may name another system. */
  readonly platform: string
  minimize(): Promise<boolean>
  /** Maximises the window, or restores it when it is maximised. */
  maximize(): void
  hide(): Promise<boolean>
  show(): Promise<boolean>
  /** Closes the window. While a game runs, the window is only hidden. */
  close(): Promise<boolean>
  /** Closes the window if it is hidden, such as after its last installation. */
  closeUnseen(): Promise<void>
  focus(): void
  /** Makes the window's taskbar entry flash until the window gets the focus. */
  flashFrame(): void
  writeClipboard(text: string): Promise<void>
  /** Whether the page may use the microphone. */
  queryAudioPermission(): Promise<boolean>
  /** Brings the main window to the front, or opens it. `openMultiplayerWindow` does the same with the other window. */
  openMainWindow(): Promise<void>
  openMultiplayerWindow(): Promise<void>
  /** Returns a game's failure that happened while no main window listened for it, and forgets it. */
  takeUnheardFailure(): Promise<GameExit | undefined>
  showOpenDialog(options?: OpenDialogOptions): Promise<{ canceled: boolean; filePaths: string[] }>
  showSaveDialog(options?: FileDialogOptions): Promise<{ canceled: boolean; filePath?: string }>
  getPathForFile(file: { readonly name: string }): Promise<string>
  findInPage(text: string, options?: { forward?: boolean; matchCase?: boolean }): Promise<void>
  stopFindInPage(): Promise<void>
}

/** Setup at the first start, when the user chooses the folder for the games. */
interface Bootstrap {
  preset(): Promise<SetupPreset>
  /** Sets the game data folder. Returns a problem if the folder cannot replace the one that is out of reach. */
  bootstrap(gameDataFolder: string): Promise<DirectoryProblem | undefined>
}

/** Installs launcher pages in place of the built-in one. A page's URL is its id. */
interface AppsHost {
  /** Returns the installed launcher pages, the built-in one first. */
  getInstalledApps(): Promise<LauncherAppManifest[]>
  installApp(url: string): Promise<LauncherAppManifest>
  uninstallApp(url: string): Promise<void>
  getAppInfo(url: string): Promise<LauncherAppManifest>
  getDefaultApp(): Promise<string>
  /** Makes a page the launcher's default one, and shows it in a new main window. Installs the page first if it is missing. */
  bootAppByUrl(url: string): Promise<void>
  createShortcut(url: string): Promise<void>
}

/** Events of `LaunchService`, for the window that shows the game's log. */
interface GameMonitor {
  on(event: string, listener: (...args: any[]) => void): void
}

/** Progress of moving the game data to another folder. */
interface Migration {
  getProgress(): Promise<MigrationProgress>
  on(event: 'progress' | 'error', listener: (progress: MigrationProgress) => void): void
}

/** Connections to other players. All calls and events go through to `PeerService`. */
export interface Multiplayer extends PeerConnector, Listenable<PeerServiceEvents> {}

declare global {
  interface Window {
    windowController: WindowController
    /** Access to the launcher's services. Absent in the migration window. */
    serviceChannels: ServiceChannels
    /** Progress of tasks. Only in the main window and the windows that its page opens. */
    taskMonitor: TaskMonitor
    /** Setup at the first start. Only in the main window and the windows that its page opens. */
    bootstrap: Bootstrap
    /** Installs launcher pages. Only in the window for that. */
    appsHost: AppsHost
    /** Events of running games. Only in the window that shows the game's log. */
    gameMonitor: GameMonitor
    /** Connections to other players. Only in the window that connects players. */
    multiplayer: Multiplayer
    /** Progress of moving the game data. Only in the window that shows it. */
    migration: Migration
  }
}
