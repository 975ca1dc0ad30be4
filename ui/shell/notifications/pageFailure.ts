import { shallowRef, type App } from 'vue'
import { flushTelemetry, recordException } from '../services/telemetry.ts'

/** The error because of which the page can no longer be used. The window shows it. */
export const pageFailure = shallowRef<unknown>()

const RELOADED = 'reloadedAfterFailure'

/** Reloads the page after an error in its code, as its state can no longer be trusted. Only once: if an error comes again, the page shows it. */
export function reportFailures(app: App) {
  app.config.errorHandler = (error) => {
    // Harmless message of the browser: an element has changed its size again while sizes were being reported.
    if (error instanceof Error && error.message.includes('ResizeObserver')) return
    recordException(error, isBrokenCode(error) ? 4 : 3)
    if (!isBrokenCode(error)) {
      // Vue catches errors of event handlers. Throw them again as a rejection, for the handlers that explain errors to the user.
      void Promise.reject(error)
      return
    }
    console.error(error)
    if (sessionStorage.getItem(RELOADED)) {
      pageFailure.value = error
    } else {
      sessionStorage.setItem(RELOADED, 'true')
      void flushTelemetry().then(() => location.reload())
    }
  }
}

/**
 * Whether the page's own code has a fault. Browsers also throw a `TypeError` for an invalid URL or a failed request, such as
 * "Failed to fetch".
 */
const isBrokenCode = (error: unknown) => error instanceof TypeError && !error.message.startsWith('Failed to')
