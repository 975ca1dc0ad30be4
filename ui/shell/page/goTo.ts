import { isNavigationFailure, NavigationFailureType, type RouteLocationRaw, type Router } from 'vue-router'

/** Opens a page. Answers whether the one on screen has let the user go: one that has something unsaved on it does not. */
export const goTo = async (router: Router, page: RouteLocationRaw) => !isNavigationFailure(await router.push(page), NavigationFailureType.aborted)
