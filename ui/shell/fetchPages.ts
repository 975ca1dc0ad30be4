import { loadRouteLocation, type Router } from 'vue-router'

/** Fetches the code of all pages, one after the other while the window has nothing else to do, so that no click waits for it. */
export async function fetchPages({ currentRoute, getRoutes }: Router) {
  for (const page of getRoutes()) {
    await new Promise((resolve) => requestIdleCallback(resolve))
    // What cannot be fetched now is asked for again by the click.
    await loadRouteLocation({ ...currentRoute.value, matched: [page] }).catch(() => {})
  }
}
