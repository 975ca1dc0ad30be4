import { ref, watch } from 'vue'

const DURATION = 3000

/** Returns a flag for a running action whose end is not reported: it resets itself after a while. */
export function useResetAfter3s() {
  const value = ref(false)
  watch(value, (isSet, _, onCleanup) => {
    if (!isSet) return
    const timer = setTimeout(() => (value.value = false), DURATION)
    onCleanup(() => clearTimeout(timer))
  })
  return value
}
