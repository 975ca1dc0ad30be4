import { BMCL_MIRROR_URL } from '../network/services.ts'
import { GLOBAL_LAUNCH_SETTINGS, SETTINGS, SettingSchema, type GlobalLaunchSettings, type SettingsData } from '../schemas/setting.ts'
import type { DirectoryProblem } from '../setup/gameDataFolder.ts'
import type { WorkName } from '../tasks/WorkName.ts'
import type { UpdateInfo } from '../updates/UpdateInfo.ts'

export type ApiSet = SettingsData['apiSets'][number]
export type Theme = SettingsData['theme']
export type ReplaceNatives = SettingsData['replaceNatives']
type UpdateStatus = 'none' | 'pending' | 'ready'

/** The settings whose mutations ignore a value of the wrong type. */
type CheckedSetting = 'allowPrerelease' | 'autoInstallOnAppQuit' | 'autoDownload'
type Setters = { [Name in Exclude<keyof SettingsData, CheckedSetting> as `${Name}Set`]: (value: Required<SettingsData>[Name]) => void }

const getFirstSettings = () =>
  structuredClone(Object.fromEntries(SETTINGS.map((name) => [name, SettingSchema.properties![name]!.default]))) as Required<SettingsData>

/**
 * Every setting as it is at the first start, with a mutation that replaces it: `themeSet` for `theme`. The mutation of a number
 * also takes a text such as "8", which is what a text field gives.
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

/** The launcher's settings, and a few facts about the running program that every window shows. */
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
  /** The languages on offer. */
  locales: { locale: string; name: string }[] = []
  /** The newest release found. */
  updateInfo: UpdateInfo | null = null
  updateStatus: UpdateStatus = 'none'
  online = false
  diskFullError = false
  /** Whether the index of mods, packs and worlds can be asked. */
  databaseReady = false
  /** Why the game data folder cannot be used. */
  invalidGameDataPath: DirectoryProblem | undefined = undefined
  /** Where the content of each stored file is kept that could not be read since the start. */
  damagedFiles: string[] = []
  /** The folders of games that this user may not read, as after a copy by another one. */
  unreadableGames: string[] = []
  /** What was being done to the player's files when the launcher was killed, and has come to nothing. */
  unfinishedWork: WorkName[] = []
  /** Whether the system's keyring, which guards the sign-ins, was missing or locked. */
  missingKeyring = false

  /** Takes over the settings file. The mirrors in it are not taken back: they come with the launcher. */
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

  /** Replaces all of them at once. */
  globalInstanceSetting(settings: GlobalLaunchSettings) {
    for (const name of GLOBAL_LAUNCH_SETTINGS) Object.assign(this, { [name]: settings[name] })
  }
}
