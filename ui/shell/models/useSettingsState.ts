import type { InjectionKey } from 'vue'
import { BaseServiceKey } from '#shared/services/keys'
import { Settings } from '#shared/state/Settings'
import { useService } from '../services/useService.ts'
import { useSharedState } from '../services/useSharedState.ts'

export type SettingsState = ReturnType<typeof useSettingsState>
export const kSettings: InjectionKey<SettingsState> = Symbol('Settings')

/** The launcher's settings. Each is changed by its own mutation, such as `state.themeSet('dark')`. */
export function useSettingsState() {
  const { getSettings } = useService(BaseServiceKey)
  return useSharedState(getSettings, Settings)
}
