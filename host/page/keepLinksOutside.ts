import type { Send } from './connectToHost.ts'

/** Addresses that belong to the page itself, whatever opens them. */
const INNER_PROTOCOLS = ['about:', 'blob:', 'data:', 'javascript:']

/** Shortcuts with Ctrl or Cmd that would open windows of the browser: new window, tab, history, downloads, source, file. */
const BROWSER_SHORTCUTS = ['n', 't', 'h', 'j', 'u', 'o']

/**
 * Windows of the page's own origin open without the browser's bars; every other address is left to the program.
 * Without this the browser would show both in a tab of an ordinary browser window.
 */
export function keepLinksOutside(send: Send) {
  const openWindow = window.open.bind(window)

  window.open = (url = '', frameName = '', features = '') => {
    const address = new URL(url, document.baseURI)
    if (INNER_PROTOCOLS.includes(address.protocol)) return openWindow(url, frameName, features)
    send({ type: 'open', url: address.href, frameName, features })
    return address.origin === location.origin ? openWindow(address, frameName, `popup,${features}`) : null
  }

  const followLink = (event: MouseEvent) => {
    const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement && !!node.href)
    if (!(link instanceof HTMLAnchorElement) || event.defaultPrevented || event.button > 1 || link.hasAttribute('download')) return
    if (INNER_PROTOCOLS.includes(link.protocol)) return
    const isKeptInWindow = ['', '_self', '_top', '_parent'].includes(link.target)
    const isWindowAsked = event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey
    // The host sees an ordinary change of the page by its request, and decides then.
    if (link.protocol.startsWith('http') && isKeptInWindow && !isWindowAsked) return
    event.preventDefault()
    window.open(link.href, isKeptInWindow ? '' : link.target)
  }
  // At the end of the event's way, so that the page's own handling of the click comes first.
  window.addEventListener('click', followLink)
  window.addEventListener('auxclick', followLink)

  window.addEventListener('keydown', (event) => {
    if ((event.ctrlKey || event.metaKey) && BROWSER_SHORTCUTS.includes(event.key.toLowerCase())) event.preventDefault()
  })
}
