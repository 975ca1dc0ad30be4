import { computed, watch } from 'vue'
import { useRoute } from 'vue-router'
import { useKept } from './useKept.ts'

/** Returns a link to a page with the search and filters that the user last had there. On the page itself, the link has none. */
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
