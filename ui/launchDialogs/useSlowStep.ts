import { ref, watch, type Ref } from 'vue'
import type { LaunchStep } from '../launch/createLaunches.ts'

/** Time after which a step of a launch counts as slow, in ms. */
const SLOW = 5000

/** Whether a launch has been at a step for so long that the user may want to skip it. */
export function useSlowStep(current: Ref<LaunchStep | ''>, step: LaunchStep): Ref<boolean> {
  const isSlow = ref(false)
  watch(
    current,
    (current, _, onCleanup) => {
      isSlow.value = false
      if (current !== step) return
      const timer = setTimeout(() => (isSlow.value = true), SLOW)
      onCleanup(() => clearTimeout(timer))
    },
    { immediate: true },
  )
  return isSlow
}
