import { useEventListener } from '@vueuse/core'
import { injection } from '../shell/models/injection.ts'
import { kSettings } from '../shell/models/useSettingsState.ts'

/** In developer mode, F12 opens the browser's developer tools. Otherwise a listener of the host on the window blocks the key. */
export function useDeveloperKey() {
  const { state: settings } = injection(kSettings)
  useEventListener(document, 'keydown', (event) => {
    if (event.key === 'F12' && settings.value?.developerMode) event.stopPropagation()
  })
}
