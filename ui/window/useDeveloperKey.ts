import { useEventListener } from '@vueuse/core'
import { injection } from '../shell/models/injection.ts'
import { kSettings } from '../shell/models/useSettingsState.ts'

/** In developer mode F12 opens the browser's tools: it does not get as far as the window, where the host would hold it back. */
export function useDeveloperKey() {
  const { state: settings } = injection(kSettings)
  useEventListener(document, 'keydown', (event) => {
    if (event.key === 'F12' && settings.value?.developerMode) event.stopPropagation()
  })
}
