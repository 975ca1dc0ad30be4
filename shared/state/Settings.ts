import { BMCL_MIRROR_URL } from '../network/services.ts'
import { GLOBAL_LAUNCH_SETTINGS, SETTINGS, SettingSchema, type GlobalLaunchSettings, type SettingsData } from '../schemas/setting.ts'
import type { DirectoryProblem } from '../setup/gameDataFolder.ts'
import type { WorkName } from '../tasks/WorkName.ts'
import type { UpdateInfo } from '../updates/UpdateInfo.ts'

export type ApiSet = SettingsData['apiSets'][number]
export type Theme = SettingsData['theme']
export type ReplaceNatives = SettingsData['replaceNatives']
type UpdateStatus = 'none' | 'pending' | 'ready'

/** Settings whose mutations ignore values of the wrong type. */
type CheckedSetting = 'allowPrerelease' | 'autoInstallOnAppQuit' | 'autoDownload'
type Setters = { [Name in Exclude<keyof SettingsData, CheckedSetting> as `${Name}Set`]: (value: Required<SettingsData>[Name]) => void }

const getFirstSettings = () =>
  structuredClone(Object.fromEntries(SETTINGS.map((name) => [name, SettingSchema.properties![name]!.default]))) as Required<SettingsData>

/**
 * All stored settings with their defaults, and a mutation for each: `themeSet` for `theme`. Mutations of numbers also accept strings
 * such as "8", which text fields return.
 */
const StoredSettings = class {
  static {
    for (const name of SETTINGS) {
      const isNumber = SettingSchema.properties![name]!.type === 'number'
      Object.assign(this.prototype, {
        [`${name}Set`](value: unknown) {
          Object.assign(this, { [name]: isNumber ? Number(value) : value })
        },
      })
    }
  }

  constructor() {
    Object.assign(this, getFirstSettings())
  }
} as new () => Required<SettingsData> & Setters

/** The launcher's settings, and some state of the launcher that every window shows. */
export class Settings extends StoredSettings {
  static readonly stateName = 'Settings'
  static readonly mutations = [
    ...SETTINGS.map((name) => `${name}Set` as const),
    'config',
    'localesSet',
    'updateStatusSet',
    'updateInfoSet',
    'onlineSet',
    'diskFullErrorSet',
    'databaseReadySet',
    'invalidGameDataPathSet',
    'damagedFileAdd',
    'unreadableGameAdd',
    'unfinishedWorkSet',
    'missingKeyringSet',
    'globalInstanceSetting',
  ] as const

  override apiSets: ApiSet[] = [{ name: 'bmcl', url: BMCL_MIRROR_URL }]
  locales: { locale: string; name: string }[] = []
  /** Newest release of the launcher, if a search found one. */
  updateInfo: UpdateInfo | null = null
  updateStatus: UpdateStatus = 'none'
  online = false
  diskFullError = false
  /** Whether the database of mods, packs and worlds is available. */
  databaseReady = false
  /** Reason why the game data folder cannot be used. */
  invalidGameDataPath: DirectoryProblem | undefined = undefined
  /** Backup copies of the launcher's files that could not be read since the start. */
  damagedFiles: string[] = []
  /** Instance folders that the user lacks the permission to read, for example because another user copied them. */
  unreadableGames: string[] = []
  /** Tasks that were interrupted when the launcher was killed, and were not completed. */
  unfinishedWork: WorkName[] = []
  /** Whether the system's keyring, which protects the sign-in tokens, was missing or locked. */
  missingKeyring = false

  /** Loads the settings file, except for its mirrors: these come with the launcher. */
  config(data: SettingsData) {
    Object.assign(this, { ...getFirstSettings(), ...data, apiSets: this.apiSets })
  }

  allowPrereleaseSet(allowPrerelease: boolean) {
    if (typeof allowPrerelease === 'boolean') this.allowPrerelease = allowPrerelease
  }

  autoInstallOnAppQuitSet(autoInstallOnAppQuit: boolean) {
    if (typeof autoInstallOnAppQuit === 'boolean') this.autoInstallOnAppQuit = autoInstallOnAppQuit
  }

  autoDownloadSet(autoDownload: boolean) {
    if (typeof autoDownload === 'boolean') this.autoDownload = autoDownload
  }

  localesSet(locales: { locale: string; name: string }[]) {
    this.locales = locales
  }

  updateStatusSet(updateStatus: UpdateStatus) {
    this.updateStatus = updateStatus
  }

  updateInfoSet(updateInfo: UpdateInfo | null) {
    if (typeof updateInfo === 'object') this.updateInfo = updateInfo
  }

  onlineSet(online: boolean) {
    this.online = online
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

  unreadableGameAdd(folder: string) {
    this.unreadableGames = [...this.unreadableGames, folder]
  }

  unfinishedWorkSet(unfinishedWork: WorkName[]) {
    this.unfinishedWork = unfinishedWork
  }

  missingKeyringSet(missingKeyring: boolean) {
    this.missingKeyring = missingKeyring
  }

  globalInstanceSetting(settings: GlobalLaunchSettings) {
    for (const name of GLOBAL_LAUNCH_SETTINGS) Object.assign(this, { [name]: settings[name] })
  }
}
