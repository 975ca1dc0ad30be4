import type { PoolStatus } from '../network/PoolStatus.ts'
import type { DirectoryProblem } from '../setup/gameDataFolder.ts'
import type { Settings } from '../state/Settings.ts'
import type { SharedState } from '../state/StateClass.ts'

/** The machine, the installation and the build of the launcher. */
export interface Environment {
  os: 'windows' | 'osx' | 'linux'
  /** Architecture of the processor, such as "x64". */
  arch: string
  osRelease: string
  /** Package format of the installation. */
  env: 'appimage' | 'appx' | 'raw'
  version: string
  build: number
  /** Whether the user is in mainland China, where many foreign servers are blocked or slow. */
  gfw: boolean
  /** Optional features, and whether this build of the launcher has the API keys or URLs that they need. */
  keys: {
    curseforge: boolean
    modrinthSignIn: boolean
    /** Whether the launcher can search for its own updates. */
    updates: boolean
    /** Whether there is a website from which users can download a new version themselves. */
    downloadPage: boolean
    telemetry: boolean
    /** Whether the launcher can show the user's activity on Discord. */
    discord: boolean
  }
  /** Services of the launcher's maker. An empty URL hides the control that would use the service. */
  services: {
    feedback: string
    /** URL of the service that translates descriptions of projects on the markets. */
    translation: string
    communities: Record<'discord' | 'telegram' | 'reddit', string>
  }
}

/** Settings, folders, updates and exit of the launcher. */
export interface BaseServiceMethods {
  getSettings(): Promise<SharedState<Settings>>
  getEnvironment(): Promise<Environment>
  /** Returns a random id of this installation. */
  getSessionId(): Promise<string>
  /** Returns the memory of the machine, in bytes. */
  getMemoryStatus(): Promise<{ total: number; free: number }>

  getDesktopDirectory(): Promise<string>
  getGameDataDirectory(): Promise<string>
  showItemInDirectory(path: string): Promise<void>
  /** Opens a folder in the system's file manager. Returns whether that succeeded. */
  openDirectory(path: string): Promise<boolean>
  /** Creates a shortcut on the desktop. Returns whether that succeeded; only Windows supports it. */
  makeDesktopShortcut(): Promise<boolean>

  /** Returns the reason why a folder cannot hold the game data, if there is one. */
  validateDataDictionary(path: string): Promise<DirectoryProblem | undefined>
  /** Returns the reason why the game data cannot be moved to a folder, if there is one. */
  findMoveProblem(destination: string): Promise<DirectoryProblem | undefined>
  /** Restarts the launcher to move the game data. Fails with a `MigrationException` if the folder is unsuitable or a game runs. */
  migrate(options: { destination: string }): Promise<void>

  /** Returns the state of the download connections, by origin. */
  getNetworkStatus(): Promise<Record<string, PoolStatus>>
  /** Closes all connections to an origin. */
  destroyPool(origin: string): Promise<void>
  /** Opens one of the launcher's own URLs. Returns whether the launcher knows the URL. */
  handleUrl(url: string): Promise<boolean>

  /** Searches for a new version of the launcher. The result appears in the settings. */
  checkUpdate(): Promise<void>
  /** Downloads the new version that `checkUpdate` found. */
  downloadUpdate(): Promise<void>
  quitAndInstall(): Promise<void>

  /** Writes a zip archive with the logs and data for bug reports, and shows it in the system's file manager. */
  reportItNow(options: { destination: string }): Promise<void>
  quit(): Promise<void>
  /** Ends the process at once, without saving anything. */
  exit(code?: number): Promise<void>
}

export interface BaseServiceEvents {
  /** The launcher received a URL. Sent before the launcher opens it. */
  'url-drop': [url: string]
}
