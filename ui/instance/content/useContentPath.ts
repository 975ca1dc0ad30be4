import { until } from '@vueuse/core'
import { computed, ref, type Ref } from 'vue'

/** Path of the selected instance, for code that reads its content. Empty until the first page has been shown, which is more urgent. */
export function useContentPath(path: Ref<string>) {
  const isPageThere = ref(false)
  void until(path)
    .toMatch(Boolean)
    .then(() => requestIdleCallback(() => (isPageThere.value = true), { timeout: 1000 }))
  return computed(() => (isPageThere.value ? path.value : ''))
}
