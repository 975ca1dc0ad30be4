import { boolean, file, list, mapOf, number, oneOf, record, text, textOf, type ValueOf, type ValuesOf } from './parts.ts'

/** How games start when their instance does not say otherwise. */
const globalLaunchSettings = {
  /** In megabytes. */
  globalMinMemory: number(0),
  /** In megabytes. */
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

/**
 * `setting.json`, with the settings of the first start as its defaults. What windows share of the settings, how they change
 * one and what is saved follow from here.
 */
export const SettingSchema = file(
  {
    locale: text(''),
    autoDownload: boolean(false),
    autoInstallOnAppQuit: boolean(false),
    allowPrerelease: boolean(false),
    /** The download source to try first: the name of a mirror, or "mojang" for the official one. Empty: the nearer one. */
    apiSetsPreference: text(''),
    /** The places to download the game's files from, beside the official one. */
    apiSets: list(record({ name: text(), url: text() }), []),
    allowTurn: boolean(false),
    httpProxy: text(''),
    httpProxyEnabled: boolean(false),
    theme: textOf(['dark', 'light', 'system'], 'dark'),
    /** Downloads at once from one host; 0 leaves it to the launcher. */
    maxSockets: number(64),
    /** Which game versions get native libraries for processors that they were not made for. */
    replaceNatives: oneOf(['all', false, '', 'legacy-only'], 'legacy-only'),
    discordPresence: boolean(true),
    developerMode: boolean(false),
    disableTelemetry: boolean(false),
    /** On Linux, windows have the frame of the system. */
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
