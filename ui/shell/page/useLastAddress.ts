import { computed, watch } from 'vue'
import { useRoute } from 'vue-router'
import { useKept } from './useKept.ts'

/** Leads to a page as the player has left it, with what they had looked for there. On the page itself, it leads to its beginning. */
export function useLastAddress(path: string) {
  const route = useRoute()
  const last = useKept(() => ['address', path], path)
  watch(
    () => route.fullPath,
    (address) => void (route.path === path && (last.value = address)),
    { immediate: true },
  )
  return computed(() => (route.path === path ? path : last.value))
}
