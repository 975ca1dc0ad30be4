import { computed, reactive, shallowReactive, toRaw } from 'vue'
import type { GlobalLaunchSettings } from '#shared/schemas/setting'
import { useGlobalSettings } from '../shell/models/useGlobalSettings.ts'
import type { LaunchSetting } from './launch/LaunchSetting.ts'

/** The global settings for the launch of games. Each change is saved at once. */
export function useGlobalLaunchSettings() {
  const { setGlobalSettings, ...stored } = useGlobalSettings()
  const names = Object.keys(stored) as (keyof GlobalLaunchSettings)[]

  /** Changes of the global settings that may be newer than the stored ones. Each save writes all settings, and would otherwise undo them. */
  const changes = shallowReactive<Partial<GlobalLaunchSettings>>({})
  function change(change: Partial<GlobalLaunchSettings>) {
    Object.assign(changes, change)
    const all = Object.fromEntries(names.map((name) => [name, toRaw(stored[name].value)])) as unknown as GlobalLaunchSettings
    setGlobalSettings({ ...all, ...changes })
  }

  const createSetting = (name: keyof GlobalLaunchSettings) =>
    reactive({ value: computed(() => changes[name] ?? stored[name].value), set: (value: unknown) => change({ [name]: value }) })
  return Object.fromEntries(names.map((name) => [name, createSetting(name)])) as {
    [Name in keyof GlobalLaunchSettings]: LaunchSetting<GlobalLaunchSettings[Name]>
  }
}
