import { computed, shallowRef } from 'vue'
import { useRoute, useRouter, type LocationQueryRaw, type Router } from 'vue-router'

/**
 * A part of the page's address that a component reads and writes: empty when it is not there. Writing it makes no entry
 * in the history and leaves the rest of the address as it is.
 */
export function useQueryString(name: string, onChange?: (query: LocationQueryRaw) => void) {
  const route = useRoute()
  const router = useRouter()
  return computed({
    // What is written shows at once, and not when it has arrived in the address.
    get: () => getQueryText((wanted.value ?? route.query)[name]) ?? '',
    set(value) {
      if (value === (getQueryText(getNextQuery(router)[name]) ?? '')) return
      const query = replaceQuery(router, { [name]: value })
      onChange?.(query)
    },
  })
}

/** Gives nothing for what is missing or stands there several times. */
export const getQueryText = (entry: unknown) => (typeof entry === 'string' ? entry : undefined)

/** What the last change asked for, until the address shows it. */
const wanted = shallowRef<LocationQueryRaw>()

/** What the address says, or is about to say. */
export const getNextQuery = (router: Router): LocationQueryRaw => wanted.value ?? router.currentRoute.value.query

/** Whether another page was asked for, whose code may take a while to come. */
let isLeaving = false

/** Lets nothing that changes on a page call the user back who is about to leave it. */
export function followNavigation(router: Router) {
  router.beforeEach((to, from) => void (isLeaving = to.path !== from.path))
  router.afterEach(() => void (isLeaving = false))
  router.onError(() => void (isLeaving = false))
}

/** Several changes in one moment add up, though each takes a while to arrive in the address. */
export function replaceQuery(router: Router, changes: LocationQueryRaw): LocationQueryRaw {
  const query = { ...getNextQuery(router), ...changes }
  if (isLeaving) return query
  wanted.value = query
  void router.replace({ query }).finally(() => {
    if (wanted.value === query) wanted.value = undefined
  })
  return query
}
