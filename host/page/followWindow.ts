import type { Send } from './connectToHost.ts'

/** Time, in ms, after which a loaded page is reported as ready even without a paint. */
const PAINT_TIMEOUT = 300

/** Tells the host when the page is ready, and when the window may have changed: browsers report neither moves nor resizes. */
export function followWindow(send: Send) {
  whenPainted(() => send({ type: 'ready' }))

  let last = ''
  const check = () => {
    const hasFocus = document.hasFocus()
    const state = [screenX, screenY, outerWidth, outerHeight, document.visibilityState, hasFocus].join()
    if (state === last) return
    last = state
    send({ type: 'window', hasFocus })
  }
  for (const event of ['resize', 'focus', 'blur']) window.addEventListener(event, check)
  document.addEventListener('visibilitychange', check)
  // Moving a window causes no event, but the pointer enters the page again afterwards.
  document.addEventListener('mouseover', ({ relatedTarget }) => {
    if (!relatedTarget) check()
  })
  // Only after the event does `document.hasFocus()` tell whether a frame in the page has the focus now.
  window.addEventListener('blur', () => setTimeout(check))
  check()

  const dark = matchMedia('(prefers-color-scheme: dark)')
  const reportTheme = () => send({ type: 'theme', isDark: dark.matches })
  dark.addEventListener('change', reportTheme)
  reportTheme()
}

/** Waits for the first paint: until then, the window would be white. */
function whenPainted(callback: () => void) {
  new PerformanceObserver((_entries, observer) => {
    observer.disconnect()
    callback()
  }).observe({ type: 'paint' })
  // Do not wait longer for the first paint: some pages have nothing to paint, and in a hidden window no page paints.
  document.addEventListener('DOMContentLoaded', () => setTimeout(callback, document.hidden ? 0 : PAINT_TIMEOUT))
}
