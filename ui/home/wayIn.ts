import { until } from '@vueuse/core'
import { watch } from 'vue'
import { useRouter } from 'vue-router'
import type { RuntimeVersions } from '#shared/instances/Instance'
import { isRuntimeWithoutLoader } from '../market/loaders.ts'
import { injection } from '../shell/models/injection.ts'
import { kInstance } from '../shell/models/useInstance.ts'

/** Where a game is entered: at its mods, or on the calm page with the one big button when it can have none. */
export const getFirstPage = (runtime: RuntimeVersions) => (isRuntimeWithoutLoader(runtime) ? '/home' : '/mods')

/**
 * Leads on from "/" as soon as it is known which game is selected. At the start, the address is there before the games.
 *
 * @returns a promise that the window has a page
 */
export function useWayIn(): Promise<unknown> {
  const router = useRouter()
  const { instance } = injection(kInstance)
  const isAtDoor = () => router.currentRoute.value.path === '/'
  /** Whoever is faster has chosen a page, whose code is on its way. */
  let hasChosen = false
  router.beforeEach((to, from) => void (hasChosen = from.path === '/' && to.path !== '/'))
  watch(
    () => (isAtDoor() && instance.value.path ? getFirstPage(instance.value.runtime) : undefined),
    (page) => page && !hasChosen && router.replace(page),
    { immediate: true, flush: 'sync' },
  )
  return until(isAtDoor).toBe(false)
}
