import { loadRouteLocation, type Router } from 'vue-router'

/** Preloads the code of all pages, so that the first click on a link is fast. One page at a time, to keep the window responsive. */
export async function fetchPages({ currentRoute, getRoutes }: Router) {
  for (const page of getRoutes()) {
    // Ignore a failure: the router tries again when the user opens the page.
    await loadRouteLocation({ ...currentRoute.value, matched: [page] }).catch(() => {})
  }
}
