import { until } from '@vueuse/core'
import { computed, ref, type Ref } from 'vue'

/**
 * The path of the selected instance for those who look into its folders. It is empty until the first page had its time:
 * nobody waits for what an instance holds before there is anything to see.
 */
export function useContentPath(path: Ref<string>) {
  const isPageThere = ref(false)
  void until(path)
    .toMatch(Boolean)
    .then(() => requestIdleCallback(() => (isPageThere.value = true), { timeout: 1000 }))
  return computed(() => (isPageThere.value ? path.value : ''))
}
