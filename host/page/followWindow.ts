import type { Send } from './connectToHost.ts'

/** How long a page that stands may take to paint. */
const PAINT_TIMEOUT = 300

/** Tells the host when the page stands, and when to look at the window again: browsers report neither moves nor resizes. */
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
  // A move has no event, but the pointer comes back into the page after it.
  document.addEventListener('mouseover', ({ relatedTarget }) => {
    if (!relatedTarget) check()
  })
  // Who has the focus in place of this window is known only after the event.
  window.addEventListener('blur', () => setTimeout(check))
  check()

  const dark = matchMedia('(prefers-color-scheme: dark)')
  const reportTheme = () => send({ type: 'theme', isDark: dark.matches })
  dark.addEventListener('change', reportTheme)
  reportTheme()
}

/** A window that comes up before its page has painted is white for a moment. */
function whenPainted(callback: () => void) {
  new PerformanceObserver((_entries, observer) => {
    observer.disconnect()
    callback()
  }).observe({ type: 'paint' })
  // Some pages have nothing to paint, and none paints while its window is hidden.
  document.addEventListener('DOMContentLoaded', () => setTimeout(callback, document.hidden ? 0 : PAINT_TIMEOUT))
}
