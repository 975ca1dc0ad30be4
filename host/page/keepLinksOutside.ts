import type { Send } from './connectToHost.ts'

/** Addresses that a page can show itself. Others, such as those of mail, are for other programs. */
const PAGE_PROTOCOLS = ['http:', 'https:', 'about:', 'blob:', 'data:', 'javascript:']

/**
 * Leaves every new window to the program: the browser would open a window with tabs and an address bar.
 * The page gets no hold on such a window, as if a browser had refused it.
 */
export function keepLinksOutside(send: Send) {
  window.open = (url = 'about:blank', frameName = '', features = '') => {
    send({ type: 'open', url: new URL(url, document.baseURI).href, frameName, features })
    return null
  }

  const followLink = (event: MouseEvent) => {
    const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement && !!node.href)
    if (!(link instanceof HTMLAnchorElement) || event.defaultPrevented || event.button > 1 || link.hasAttribute('download')) return
    const isForOtherWindow = !['', '_self', '_top', '_parent'].includes(link.target)
    const isWindowWanted = event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey
    // The host sees by its requests when a page goes elsewhere, and decides then.
    if (PAGE_PROTOCOLS.includes(link.protocol) && !isForOtherWindow && !isWindowWanted) return
    event.preventDefault()
    window.open(link.href, isForOtherWindow ? link.target : '')
  }
  // At the end of the event's way, so that the page's own handling of the click comes first.
  window.addEventListener('click', followLink)
  window.addEventListener('auxclick', followLink)
}
