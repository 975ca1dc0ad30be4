import { HOST } from './internalPages.ts'

/**
 * Whether a page may send messages to the main process: only the launcher's own pages and those of the shown launcher app.
 * @param appUrl URL of the launcher app in the main window
 */
export function isLauncherPage(url: string, appUrl?: string): boolean {
  const origin = getOrigin(url)
  return !!origin && (origin === `http://${HOST}` || origin === getOrigin(appUrl ?? ''))
}

/** Whether a URL may be opened outside of the launcher. URLs with other schemes can start programs. */
export function isExternalAddress(url: string): boolean {
  return URL.canParse(url) && ['http:', 'https:', 'mailto:'].includes(new URL(url).protocol)
}

function getOrigin(url: string): string | undefined {
  const origin = URL.canParse(url) ? new URL(url).origin : 'null'
  return origin === 'null' ? undefined : origin
}

/** Reads the window's size from the `features` argument of `window.open`. */
export function parseWindowFeatures(features: string) {
  const entries = features.split(',')
  const read = (name: string, fallback: number) => Number(entries.find((entry) => entry.startsWith(name))?.split('=')[1]) || fallback
  return {
    width: read('width', 1024),
    height: read('height', 768),
    minWidth: read('min-width', 600),
    minHeight: read('min-height', 600),
  }
}
