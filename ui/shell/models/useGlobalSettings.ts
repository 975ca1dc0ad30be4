import { computed, type ComputedRef } from 'vue'
import type { GlobalLaunchSettings } from '#shared/state/Settings'
import { injection } from '../injection.ts'
import { kSettings } from './useSettingsState.ts'

type GlobalSettings = { [Name in keyof GlobalLaunchSettings]: ComputedRef<GlobalLaunchSettings[Name]> }

/** What counts until the settings are there. Nothing is put into a game that the user may have refused. */
const DEFAULTS: GlobalLaunchSettings = {
  globalMinMemory: 0,
  globalMaxMemory: 0,
  globalAssignMemory: false,
  globalVmOptions: [],
  globalMcOptions: [],
  globalFastLaunch: false,
  globalHideLauncher: false,
  globalShowLog: false,
  globalDisableAuthlibInjector: true,
  globalDisableElyByAuthlib: false,
  globalPrependCommand: '',
  globalPreExecuteCommand: '',
  globalEnv: {},
  globalResolution: {},
}

/** How games start when their instance does not say otherwise. */
export function useGlobalSettings({ state } = injection(kSettings)) {
  const names = Object.keys(DEFAULTS) as (keyof GlobalLaunchSettings)[]
  const settings = names.map((name) => [name, computed(() => state.value?.[name] ?? DEFAULTS[name])])
  return {
    ...(Object.fromEntries(settings) as GlobalSettings),
    /** Replaces all of them at once. */
    setGlobalSettings: (settings: GlobalLaunchSettings) => state.value?.globalInstanceSetting(settings),
  }
}
