import { shallowRef, type App } from 'vue'
import { flushTelemetry, recordException } from '../services/telemetry.ts'

/** The failure after which the page may no longer do what it shows. */
export const pageFailure = shallowRef<unknown>()

const RELOADED = 'reloadedAfterFailure'

/**
 * Loads the page anew when its code stumbled over a value of the wrong kind, since what it shows can no longer be trusted.
 * It does so once: a page that fails again would go on for ever, so it shows the error.
 */
export function reportFailures(app: App) {
  app.config.errorHandler = (error) => {
    // The browser's way to say that a size changed once more while sizes were told. Nothing is wrong.
    if (error instanceof Error && error.message.includes('ResizeObserver')) return
    recordException(error, isBrokenCode(error) ? 4 : 3)
    if (!isBrokenCode(error)) {
      // Vue keeps to itself what the actions of buttons fail with. Those who explain failures to the user must hear it.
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

/** The browser uses the same kind of error to say that an address or a connection is no good: "Failed to fetch". */
const isBrokenCode = (error: unknown) => error instanceof TypeError && !error.message.startsWith('Failed to')
