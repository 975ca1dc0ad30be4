import { isNavigationFailure, NavigationFailureType, type RouteLocationRaw, type Router } from 'vue-router'

/**
 * Opens a page. Answers whether the user has got there: the page on screen holds those back who have something unsaved on it,
 * and others have asked for one more page meanwhile.
 */
export async function goTo(router: Router, page: RouteLocationRaw): Promise<boolean> {
  const failure = await router.push(page)
  return !failure || isNavigationFailure(failure, NavigationFailureType.duplicated)
}
