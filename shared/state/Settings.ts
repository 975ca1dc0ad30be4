import type { AssignMemory, GameResolution } from '../instances/Instance.ts'
import { BMCL_MIRROR_URL } from '../network/services.ts'
import type { DirectoryProblem } from '../setup/gameDataFolder.ts'
import type { UpdateInfo } from '../updates/UpdateInfo.ts'

/** A place to download the game's files from, beside the official one. */
export interface ApiSet {
  name: string
  url: string
}

export type Theme = 'dark' | 'light' | 'system'
type UpdateStatus = 'none' | 'pending' | 'ready'
/** Which game versions get native libraries for processors that they were not made for. */
export type ReplaceNatives = 'all' | 'legacy-only' | '' | false

/** How games start when their instance does not say otherwise. */
export interface GlobalLaunchSettings {
  /** In megabytes. */
  globalMinMemory: number
  /** In megabytes. */
  globalMaxMemory: number
  globalAssignMemory: AssignMemory
  globalVmOptions: string[]
  globalMcOptions: string[]
  globalFastLaunch: boolean
  globalHideLauncher: boolean
  globalShowLog: boolean
  globalDisableAuthlibInjector: boolean
  globalDisableElyByAuthlib: boolean
  globalPrependCommand: string
  globalPreExecuteCommand: string
  globalEnv: Record<string, string>
  globalResolution: GameResolution
}

/** What `setting.json` holds. */
export interface SettingsData extends GlobalLaunchSettings {
  locale: string
  autoDownload: boolean
  autoInstallOnAppQuit: boolean
  allowPrerelease: boolean
  /** The download source to try first: the name of a mirror, or "mojang" for the official one. Empty: the nearer one. */
  apiSetsPreference: string
  apiSets: ApiSet[]
  allowTurn: boolean
  httpProxy: string
  httpProxyEnabled: boolean
  theme: Theme
  maxSockets: number
  maxAPISockets?: number
  replaceNatives: ReplaceNatives
  discordPresence: boolean
  developerMode: boolean
  disableTelemetry: boolean
  linuxTitlebar: boolean
  enableDedicatedGPUOptimization: boolean
}

const GLOBAL_LAUNCH_SETTINGS = [
  'globalMinMemory',
  'globalMaxMemory',
  'globalAssignMemory',
  'globalVmOptions',
  'globalMcOptions',
  'globalFastLaunch',
  'globalHideLauncher',
  'globalShowLog',
  'globalDisableAuthlibInjector',
  'globalDisableElyByAuthlib',
  'globalPrependCommand',
  'globalPreExecuteCommand',
  'globalEnv',
  'globalResolution',
] as const satisfies (keyof GlobalLaunchSettings)[]

/** The launcher's settings, and a few facts about the running program that every window shows. */
export class Settings implements SettingsData {
  static readonly stateName = 'Settings'
  static readonly mutations = [
    'config',
    'developerModeSet',
    'discordPresenceSet',
    'themeSet',
    'localeSet',
    'enableDedicatedGPUOptimizationSet',
    'localesSet',
    'httpProxySet',
    'httpProxyEnabledSet',
    'allowPrereleaseSet',
    'autoInstallOnAppQuitSet',
    'updateStatusSet',
    'autoDownloadSet',
    'updateInfoSet',
    'apiSetsPreferenceSet',
    'apiSetsSet',
    'allowTurnSet',
    'onlineSet',
    'maxSocketsSet',
    'maxAPISocketsSet',
    'disableTelemetrySet',
    'linuxTitlebarSet',
    'replaceNativesSet',
    'globalResolutionSet',
    'diskFullErrorSet',
    'databaseReadySet',
    'invalidGameDataPathSet',
    'damagedFileAdd',
    'missingKeyringSet',
    'globalInstanceSetting',
  ] as const

  globalDisableAuthlibInjector = false
  globalDisableElyByAuthlib = false
  globalMinMemory = 0
  globalMaxMemory = 0
  globalAssignMemory: AssignMemory = false
  globalVmOptions: string[] = []
  globalMcOptions: string[] = []
  globalPrependCommand = ''
  globalPreExecuteCommand = ''
  globalFastLaunch = false
  globalHideLauncher = false
  globalShowLog = false
  globalEnv: Record<string, string> = {}
  globalResolution: GameResolution = {}
  discordPresence = false
  developerMode = false
  disableTelemetry = false
  /** On Linux, windows have the frame of the system. */
  linuxTitlebar = false
  locale = ''
  theme: Theme = 'dark'
  /** The languages on offer. */
  locales: { locale: string; name: string }[] = []
  /** The newest release found. */
  updateInfo: UpdateInfo | null = null
  updateStatus: UpdateStatus = 'none'
  allowPrerelease = false
  autoInstallOnAppQuit = false
  autoDownload = false
  enableDedicatedGPUOptimization = true
  apiSetsPreference = ''
  apiSets: ApiSet[] = [{ name: 'bmcl', url: BMCL_MIRROR_URL }]
  online = false
  allowTurn = false
  replaceNatives: ReplaceNatives = 'legacy-only'
  httpProxy = ''
  httpProxyEnabled = false
  /** Downloads at once from one host; 0 leaves it to the launcher. */
  maxSockets = 0
  maxAPISockets = 0
  diskFullError = false
  /** Whether the index of mods, packs and worlds can be asked. */
  databaseReady = false
  /** Why the game data folder cannot be used. */
  invalidGameDataPath: DirectoryProblem | undefined = undefined
  /** Where the content of each stored file is kept that could not be read since the start. */
  damagedFiles: string[] = []
  /** Whether the system's keyring, which guards the sign-ins, was missing or locked. */
  missingKeyring = false

  /** Takes over the settings file. The mirrors in it are not taken back: they come with the launcher. */
  config(data: SettingsData) {
    this.locale = data.locale
    this.autoDownload = data.autoDownload || false
    this.autoInstallOnAppQuit = data.autoInstallOnAppQuit || false
    this.allowPrerelease = data.allowPrerelease || false
    this.apiSetsPreference = data.apiSetsPreference
    this.httpProxy = data.httpProxy
    this.httpProxyEnabled = data.httpProxyEnabled
    this.maxSockets = data.maxSockets ?? 16
    this.maxAPISockets = data.maxAPISockets ?? 0
    this.allowTurn = data.allowTurn ?? false
    this.theme = data.theme
    copyLaunchSettings(this, data)
    this.discordPresence = data.discordPresence
    this.developerMode = data.developerMode
    this.disableTelemetry = data.disableTelemetry
    this.linuxTitlebar = data.linuxTitlebar
    this.enableDedicatedGPUOptimization = data.enableDedicatedGPUOptimization
    this.replaceNatives = data.replaceNatives
  }

  developerModeSet(developerMode: boolean) {
    this.developerMode = developerMode
  }

  discordPresenceSet(discordPresence: boolean) {
    this.discordPresence = discordPresence
  }

  themeSet(theme: Theme) {
    this.theme = theme
  }

  localeSet(locale: string) {
    this.locale = locale
  }

  enableDedicatedGPUOptimizationSet(enableDedicatedGPUOptimization: boolean) {
    this.enableDedicatedGPUOptimization = enableDedicatedGPUOptimization
  }

  localesSet(locales: { locale: string; name: string }[]) {
    this.locales = locales
  }

  httpProxySet(httpProxy: string) {
    this.httpProxy = httpProxy
  }

  httpProxyEnabledSet(httpProxyEnabled: boolean) {
    this.httpProxyEnabled = httpProxyEnabled
  }

  allowPrereleaseSet(allowPrerelease: boolean) {
    if (typeof allowPrerelease === 'boolean') this.allowPrerelease = allowPrerelease
  }

  autoInstallOnAppQuitSet(autoInstallOnAppQuit: boolean) {
    if (typeof autoInstallOnAppQuit === 'boolean') this.autoInstallOnAppQuit = autoInstallOnAppQuit
  }

  updateStatusSet(updateStatus: UpdateStatus) {
    this.updateStatus = updateStatus
  }

  autoDownloadSet(autoDownload: boolean) {
    if (typeof autoDownload === 'boolean') this.autoDownload = autoDownload
  }

  updateInfoSet(updateInfo: UpdateInfo | null) {
    if (typeof updateInfo === 'object') this.updateInfo = updateInfo
  }

  apiSetsPreferenceSet(apiSetsPreference: string) {
    this.apiSetsPreference = apiSetsPreference
  }

  apiSetsSet(apiSets: ApiSet[]) {
    this.apiSets = apiSets
  }

  allowTurnSet(allowTurn: boolean) {
    this.allowTurn = allowTurn
  }

  onlineSet(online: boolean) {
    this.online = online
  }

  maxSocketsSet(maxSockets: number | string) {
    this.maxSockets = Number(maxSockets)
  }

  maxAPISocketsSet(maxAPISockets: number) {
    this.maxAPISockets = maxAPISockets
  }

  disableTelemetrySet(disableTelemetry: boolean) {
    this.disableTelemetry = disableTelemetry
  }

  linuxTitlebarSet(linuxTitlebar: boolean) {
    this.linuxTitlebar = linuxTitlebar
  }

  replaceNativesSet(replaceNatives: ReplaceNatives) {
    this.replaceNatives = replaceNatives
  }

  globalResolutionSet(globalResolution: GameResolution) {
    this.globalResolution = globalResolution
  }

  diskFullErrorSet(diskFullError: boolean) {
    this.diskFullError = diskFullError
  }

  databaseReadySet(databaseReady: boolean) {
    this.databaseReady = databaseReady
  }

  invalidGameDataPathSet(invalidGameDataPath: DirectoryProblem | undefined) {
    this.invalidGameDataPath = invalidGameDataPath
  }

  damagedFileAdd(copy: string) {
    this.damagedFiles = [...this.damagedFiles, copy]
  }

  missingKeyringSet(missingKeyring: boolean) {
    this.missingKeyring = missingKeyring
  }

  globalInstanceSetting(settings: GlobalLaunchSettings) {
    copyLaunchSettings(this, settings)
  }
}

// Not a call from one mutation to another: listeners would hear of two changes.
function copyLaunchSettings(target: GlobalLaunchSettings, settings: GlobalLaunchSettings) {
  for (const key of GLOBAL_LAUNCH_SETTINGS) Object.assign(target, { [key]: settings[key] })
}
