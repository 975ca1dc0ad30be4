import type { PoolStatus } from '../network/PoolStatus.ts'
import type { DirectoryProblem } from '../setup/gameDataFolder.ts'
import type { Settings } from '../state/Settings.ts'
import type { SharedState } from '../state/StateClass.ts'

/** What the launcher runs on. */
export interface Environment {
  os: 'windows' | 'osx' | 'linux'
  /** The processor's architecture, such as "x64". */
  arch: string
  osRelease: string
  /** How the launcher was installed. */
  env: 'appimage' | 'appx' | 'raw'
  version: string
  build: number
  /** Whether the network lies within mainland China. */
  gfw: boolean
  /** What this build has the keys for. */
  keys: {
    /** Whether CurseForge can be asked at all. */
    curseforge: boolean
    /** Whether users can sign in at Modrinth. */
    modrinthSignIn: boolean
    /** Whether there is a place to look for new versions of the launcher. */
    updates: boolean
    /** Whether there is a page from which people get a new version by hand. */
    downloadPage: boolean
    /** Whether anything is reported to the launcher's maker. */
    telemetry: boolean
    /** Whether friends at Discord can be told what the user does. */
    discord: boolean
  }
  /** What the maker of this build offers beside it. An empty address: nothing, and so no control for it. */
  services: {
    /** Takes what users write to the maker. */
    feedback: string
    /** Translates what authors write about their projects. */
    translation: string
    /** Where users meet, by the name of the place. */
    communities: Record<'discord' | 'telegram' | 'reddit', string>
  }
}

/** What concerns the program as a whole: its settings, folders, updates and end. */
export interface BaseServiceMethods {
  getSettings(): Promise<SharedState<Settings>>
  getEnvironment(): Promise<Environment>
  /** A random text that stands for this installation. */
  getSessionId(): Promise<string>
  /** In bytes. */
  getMemoryStatus(): Promise<{ total: number; free: number }>

  getDesktopDirectory(): Promise<string>
  getGameDataDirectory(): Promise<string>
  showItemInDirectory(path: string): Promise<void>
  /** Whether the folder exists and the system opened it. */
  openDirectory(path: string): Promise<boolean>
  /** Puts the launcher on the desktop. Answers whether it did; only Windows can. */
  makeDesktopShortcut(): Promise<boolean>

  /** What keeps a folder from holding the game data, or nothing. */
  validateDataDictionary(path: string): Promise<DirectoryProblem | undefined>
  /** What keeps the games from moving to a folder, or nothing. */
  findMoveProblem(destination: string): Promise<DirectoryProblem | undefined>
  /** Starts the launcher again to move the game data. Fails with a `MigrationException` when the folder is not fit, or a game runs. */
  migrate(options: { destination: string }): Promise<void>

  /** The connections of downloads, by origin. */
  getNetworkStatus(): Promise<Record<string, PoolStatus>>
  /** Closes the connections to an origin. */
  destroyPool(origin: string): Promise<void>
  /** Opens an address by the launcher's own routes. Answers whether one of them took it. */
  handleUrl(url: string): Promise<boolean>

  /** Looks for a newer launcher; the settings then tell what was found. */
  checkUpdate(): Promise<void>
  /** Fetches the newer launcher that was found. */
  downloadUpdate(): Promise<void>
  quitAndInstall(): Promise<void>

  /** Writes an archive with the logs and what the problem's helpers must know, and shows it in its folder. */
  reportItNow(options: { destination: string }): Promise<void>
  quit(): Promise<void>
  /** Ends the program at once; nothing is saved. */
  exit(code?: number): Promise<void>
}

export interface BaseServiceEvents {
  /** An address was given to the launcher, before its routes see it. */
  'url-drop': [url: string]
}
