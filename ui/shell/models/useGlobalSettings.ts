import { computed, type ComputedRef } from 'vue'
import { GLOBAL_LAUNCH_SETTINGS, type GlobalLaunchSettings } from '#shared/schemas/setting'
import { Settings } from '#shared/state/Settings'
import { injection } from './injection.ts'
import { kSettings } from './useSettingsState.ts'

type GlobalSettings = { [Name in keyof GlobalLaunchSettings]: ComputedRef<GlobalLaunchSettings[Name]> }

/** Global launch settings that apply until the stored ones have arrived. Nothing that the user may have disabled is enabled. */
const UNKNOWN = Object.assign(new Settings(), { globalHideLauncher: false, globalDisableAuthlibInjector: true })

export function useGlobalSettings({ state } = injection(kSettings)) {
  const settings = GLOBAL_LAUNCH_SETTINGS.map((name) => [name, computed(() => state.value?.[name] ?? UNKNOWN[name])])
  return {
    ...(Object.fromEntries(settings) as GlobalSettings),
    setGlobalSettings: (settings: GlobalLaunchSettings) => state.value?.globalInstanceSetting(settings),
  }
}
