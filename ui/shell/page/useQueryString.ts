import { computed, shallowRef } from 'vue'
import { useRoute, useRouter, type LocationQueryRaw, type Router } from 'vue-router'

/**
 * A parameter of the page's URL, as a ref. Empty if the parameter is missing. Writing it adds no entry to the history and keeps the other
 * parameters.
 */
export function useQueryString(name: string, onChange?: (query: LocationQueryRaw) => void) {
  const route = useRoute()
  const router = useRouter()
  return computed({
    // A written value is returned at once, although the router changes the URL later.
    get: () => getQueryText((wanted.value ?? route.query)[name]) ?? '',
    set(value) {
      if (value === (getQueryText(getNextQuery(router)[name]) ?? '')) return
      const query = replaceQuery(router, { [name]: value })
      onChange?.(query)
    },
  })
}

/** Returns the value of a parameter in the URL. Returns nothing if the parameter is missing or occurs several times. */
export const getQueryText = (entry: unknown) => (typeof entry === 'string' ? entry : undefined)

/** Query of the URL after the last change, until the router has applied that change. */
const wanted = shallowRef<LocationQueryRaw>()

/** Returns the query of the URL, with changes that the router has not yet applied. */
export const getNextQuery = (router: Router): LocationQueryRaw => wanted.value ?? router.currentRoute.value.query

/** Whether the router is loading another page, which may take a while. */
let isLeaving = false

/** Remembers navigations to another page, so that a change of the query does not cancel them. */
export function followNavigation(router: Router) {
  router.beforeEach((to, from) => void (isLeaving = to.path !== from.path))
  router.afterEach(() => void (isLeaving = false))
  router.onError(() => void (isLeaving = false))
}

/** Changes parameters of the URL. Changes in quick succession are combined, although the router applies them later. */
export function replaceQuery(router: Router, changes: LocationQueryRaw): LocationQueryRaw {
  const query = { ...getNextQuery(router), ...changes }
  if (isLeaving) return query
  wanted.value = query
  void router.replace({ query }).finally(() => {
    if (wanted.value === query) wanted.value = undefined
  })
  return query
}
