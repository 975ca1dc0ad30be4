import { isNavigationFailure, NavigationFailureType, type RouteLocationRaw, type Router } from 'vue-router'

/** Opens a page. Returns false if the user stays on the current page because of unsaved changes, or has opened another page meanwhile. */
export async function goTo(router: Router, page: RouteLocationRaw): Promise<boolean> {
  const failure = await router.push(page)
  return !failure || isNavigationFailure(failure, NavigationFailureType.duplicated)
}
