import { boolean, file, list, mapOf, number, oneOf, record, text, textOf, type ValueOf, type ValuesOf } from './parts.ts'

/** Launch settings for all instances without their own. */
const globalLaunchSettings = {
  /** Minimum memory of the game, in megabytes. */
  globalMinMemory: number(0),
  /** Maximum memory of the game, in megabytes. */
  globalMaxMemory: number(0),
  globalAssignMemory: oneOf(['auto', false, true], false),
  globalVmOptions: list(text(), []),
  globalMcOptions: list(text(), []),
  globalFastLaunch: boolean(false),
  globalHideLauncher: boolean(true),
  globalShowLog: boolean(false),
  globalDisableAuthlibInjector: boolean(false),
  globalDisableElyByAuthlib: boolean(false),
  globalPrependCommand: text(''),
  globalPreExecuteCommand: text(''),
  globalEnv: mapOf<string>({}, {}),
  globalResolution: record({}, { width: number(), height: number(), fullscreen: boolean() }, {}),
}

/** `setting.json`. Its defaults are the settings at the first start. */
export const SettingSchema = file(
  {
    locale: text(''),
    autoDownload: boolean(false),
    autoInstallOnAppQuit: boolean(false),
    allowPrerelease: boolean(false),
    /** Download source to try first: a mirror's name, or "mojang" for the official one. Empty: a mirror only within mainland China. */
    apiSetsPreference: text(''),
    /** Additional download sources for the game's files. */
    apiSets: list(record({ name: text(), url: text() }), []),
    /** Not used: the multiplayer window stores its own choice (`usePeerPreferences.ts`). */
    allowTurn: boolean(false),
    httpProxy: text(''),
    httpProxyEnabled: boolean(false),
    theme: textOf(['dark', 'light', 'system'], 'dark'),
    /** Maximum number of parallel downloads from one host. 0 leaves it to the launcher. */
    maxSockets: number(64),
    /** Game versions whose native libraries are replaced on processors that those versions do not support. */
    replaceNatives: oneOf(['all', false, '', 'legacy-only'], 'legacy-only'),
    discordPresence: boolean(true),
    developerMode: boolean(false),
    disableTelemetry: boolean(false),
    /** Whether windows on Linux have the system's title bar. */
    linuxTitlebar: boolean(false),
    enableDedicatedGPUOptimization: boolean(true),
    ...globalLaunchSettings,
  },
  { maxAPISockets: number(16) },
)

export type SettingsData = ValueOf<typeof SettingSchema>
export type GlobalLaunchSettings = ValuesOf<typeof globalLaunchSettings>

export const SETTINGS = Object.keys(SettingSchema.properties as object) as (keyof SettingsData)[]
export const GLOBAL_LAUNCH_SETTINGS = Object.keys(globalLaunchSettings) as (keyof GlobalLaunchSettings)[]
