import { useLocalStorage, useMediaQuery } from '@vueuse/core'
import { computed, type InjectionKey, type Ref, type WritableComputedRef } from 'vue'
import { basename } from '../util/basename.ts'
import { injection } from './injection.ts'

export const kInFocusMode: InjectionKey<WritableComputedRef<boolean>> = Symbol('InFocusMode')

/**
 * Whether the home page shows the game alone, without its dashboard. Each instance has its own value. No page changes it any more, but
 * values that earlier versions have stored still apply.
 */
export const useInFocusMode = () => injection(kInFocusMode)

export function createFocusMode(instancePath: Ref<string>) {
  const layout = useLocalStorage('ui_layout', 'default', { writeDefaults: false })
  /** Whether an instance shows its dashboard, by the name of the instance's folder. */
  const dashboards = useLocalStorage<Record<string, boolean>>('instanceEnabledDashboard', {}, { writeDefaults: false })
  const isShortWindow = useMediaQuery('(max-height: 570px)')

  return computed({
    get() {
      const hasDashboard = dashboards.value[basename(instancePath.value)]
      return hasDashboard === undefined ? layout.value === 'focus' : !hasDashboard && !isShortWindow.value
    },
    set(inFocus) {
      dashboards.value = { ...dashboards.value, [basename(instancePath.value)]: !inFocus }
    },
  })
}
