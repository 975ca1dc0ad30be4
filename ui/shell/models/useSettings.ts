import { useEventListener, watchDebounced } from '@vueuse/core'
import { computed, onScopeDispose, ref, watch, type WritableComputedRef } from 'vue'
import { SETTINGS, type SettingsData } from '#shared/schemas/setting'
import { Settings } from '#shared/state/Settings'
import { injection } from './injection.ts'
import { useStreamerMode } from './streamerMode.ts'
import { useProxyFields } from './useProxyFields.ts'
import { kSettings } from './useSettingsState.ts'

type BoundSettings = { [Name in keyof SettingsData]-?: WritableComputedRef<Required<SettingsData>[Name]> }

/** Default values, which controls show until the settings have been loaded. */
const FIRST_SETTINGS = new Settings()

/** Delay, in ms, between the user's last key press in a text field and saving the setting. */
const SAVE_DELAY = 1000

/** The launcher's settings, each as a ref that can be bound to a control. */
export function useSettings() {
  const { state } = injection(kSettings)

  const bind = (name: keyof SettingsData) =>
    computed({
      get: () => (state.value ?? FIRST_SETTINGS)[name],
      set: (value) => (state.value as any)?.[`${name}Set`](value),
    })
  const settings = Object.fromEntries(SETTINGS.map((name) => [name, bind(name)])) as unknown as BoundSettings

  // Values that the user types are saved after a delay, and only if they have changed.
  const { proxy, invalidProxyField, saveProxy, settleProxy } = useProxyFields(state)
  const maxSockets = ref<number | string>()
  watch(
    () => state.value?.maxSockets,
    (count) => (maxSockets.value = count),
    { immediate: true },
  )

  function save() {
    if (!state.value) return
    saveProxy()
    const isTyped = maxSockets.value !== undefined && maxSockets.value !== ''
    const count = Number(maxSockets.value)
    if (isTyped && count >= 0 && count !== state.value.maxSockets) state.value.maxSocketsSet(count)
  }
  watchDebounced([proxy, maxSockets], save, { debounce: SAVE_DELAY })
  onScopeDispose(save)
  useEventListener('pagehide', save)

  return { ...settings, proxy, invalidProxyField, settleProxy, maxSockets, streamerMode: useStreamerMode() }
}
