import { watchDebounced } from '@vueuse/core'
import { computed, onScopeDispose, ref, watch } from 'vue'
import type { Settings } from '#shared/state/Settings'
import { injection } from '../injection.ts'
import { useStreamerMode } from '../streamerMode.ts'
import { useProxyFields } from './useProxyFields.ts'
import { kSettings } from './useSettingsState.ts'

/** The settings that have a mutation of their own, such as `themeSet`. */
type SettingName = { [Name in keyof Settings]: `${Name}Set` extends keyof Settings ? Name : never }[keyof Settings]

/** In milliseconds. */
const SAVE_DELAY = 1000

/** The launcher's settings, ready to be bound to controls. */
export function useSettings() {
  const { state, isValidating, error } = injection(kSettings)

  const setting = <Name extends SettingName>(name: Name, fallback: Settings[Name]) =>
    computed({
      get: () => state.value?.[name] ?? fallback,
      set: (value) => (state.value as any)?.[`${name}Set`](value),
    })

  const locale = setting('locale', '')
  const locales = computed(() => state.value?.locales ?? [])

  // What is typed letter by letter is kept here and written a moment later, and only if the user changed it.
  const { proxy, invalidProxyField, saveProxy, settleProxy } = useProxyFields(state)
  const maxSockets = ref<number | string>()
  const maxAPISockets = ref<number | string>()
  watch(() => state.value?.maxSockets, (count) => (maxSockets.value = count), { immediate: true })
  watch(() => state.value?.maxAPISockets, (count) => (maxAPISockets.value = count), { immediate: true })

  function save() {
    const settings = state.value
    if (!settings) return
    saveProxy()
    if (isNewCount(maxSockets.value, settings.maxSockets)) settings.maxSocketsSet(Number(maxSockets.value))
    if (isNewCount(maxAPISockets.value, settings.maxAPISockets)) settings.maxAPISocketsSet(Number(maxAPISockets.value))
  }
  watchDebounced([proxy, maxSockets, maxAPISockets], save, { debounce: SAVE_DELAY })
  onScopeDispose(save)

  return {
    selectedLocale: computed({
      get: () => (locales.value.some((each) => each.locale === locale.value) ? locale.value : 'en'),
      set: (value) => (locale.value = value),
    }),
    locales,
    autoInstallOnAppQuit: setting('autoInstallOnAppQuit', false),
    autoDownload: setting('autoDownload', false),
    allowPrerelease: setting('allowPrerelease', false),
    enableDedicatedGPUOptimization: setting('enableDedicatedGPUOptimization', false),
    apiSetsPreference: setting('apiSetsPreference', ''),
    apiSets: computed(() => state.value?.apiSets ?? []),
    replaceNative: setting('replaceNatives', 'legacy-only'),
    httpProxyEnabled: setting('httpProxyEnabled', false),
    proxy,
    invalidProxyField,
    settleProxy,
    maxSockets,
    maxAPISockets,
    developerMode: setting('developerMode', false),
    disableTelemetry: setting('disableTelemetry', false),
    enableDiscord: setting('discordPresence', false),
    streamerMode: useStreamerMode(),
    isValidating,
    error,
  }
}

const isNewCount = (typed: number | string | undefined, current: number) =>
  typed !== undefined && typed !== '' && Number(typed) >= 0 && Number(typed) !== current
