import { loadRouteLocation, type Router } from 'vue-router'

/** Fetches the code of all pages, so that no click waits for it: one after the other, as the window is in use. */
export async function fetchPages({ currentRoute, getRoutes }: Router) {
  for (const page of getRoutes()) {
    // What cannot be fetched now is asked for again by the click.
    await loadRouteLocation({ ...currentRoute.value, matched: [page] }).catch(() => {})
  }
}
