import { computed, type ComputedRef } from 'vue'
import { GLOBAL_LAUNCH_SETTINGS, type GlobalLaunchSettings } from '#shared/schemas/setting'
import { Settings } from '#shared/state/Settings'
import { injection } from './injection.ts'
import { kSettings } from './useSettingsState.ts'

type GlobalSettings = { [Name in keyof GlobalLaunchSettings]: ComputedRef<GlobalLaunchSettings[Name]> }

/** What counts until the settings are there. Nothing is done to a game that the user may have refused. */
const UNKNOWN = Object.assign(new Settings(), { globalHideLauncher: false, globalDisableAuthlibInjector: true })

/** How games start when their instance does not say otherwise. */
export function useGlobalSettings({ state } = injection(kSettings)) {
  const settings = GLOBAL_LAUNCH_SETTINGS.map((name) => [name, computed(() => state.value?.[name] ?? UNKNOWN[name])])
  return {
    ...(Object.fromEntries(settings) as GlobalSettings),
    /** Replaces all of them at once. */
    setGlobalSettings: (settings: GlobalLaunchSettings) => state.value?.globalInstanceSetting(settings),
  }
}
