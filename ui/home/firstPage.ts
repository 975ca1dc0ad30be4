import { until } from '@vueuse/core'
import { watch } from 'vue'
import { useRouter } from 'vue-router'
import type { RuntimeVersions } from '#shared/instances/Instance'
import { isRuntimeWithoutLoader } from '../market/loaders.ts'
import { injection } from '../shell/models/injection.ts'
import { kInstance } from '../shell/models/useInstance.ts'

/** First page of an instance: its mods, or the home page if it has no mod loader and so no mods. */
export const getFirstPage = (runtime: RuntimeVersions) => (isRuntimeWithoutLoader(runtime) ? '/home' : '/mods')

/**
 * Replaces the address "/" by the first page of the selected instance. At the start, the address exists before the instances have
 * been loaded.
 * @returns resolves when a page has been selected
 */
export function useFirstPage(): Promise<unknown> {
  const router = useRouter()
  const { instance } = injection(kInstance)
  const isAtDoor = () => router.currentRoute.value.path === '/'
  /** Whether the user has already selected a page, whose code is still being loaded. `useFirstPage` then selects none. */
  let hasChosen = false
  router.beforeEach((to, from) => void (hasChosen = from.path === '/' && to.path !== '/'))
  watch(
    () => (isAtDoor() && instance.value.path ? getFirstPage(instance.value.runtime) : undefined),
    (page) => page && !hasChosen && router.replace(page),
    { immediate: true, flush: 'sync' },
  )
  return until(isAtDoor).toBe(false)
}
