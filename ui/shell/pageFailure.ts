import { shallowRef, type App } from 'vue'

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
    console.error(error)
    if (!(error instanceof TypeError)) return
    if (sessionStorage.getItem(RELOADED)) {
      pageFailure.value = error
    } else {
      sessionStorage.setItem(RELOADED, 'true')
      location.reload()
    }
  }
}

