import type { Send } from './connectToHost.ts'

/** Protocols that a page can show itself. Others, such as "mailto:", are for other programs. */
const PAGE_PROTOCOLS = ['http:', 'https:', 'about:', 'blob:', 'data:', 'javascript:']

/** Leaves new windows to the launcher, as the browser would show tabs and an address bar. `window.open` returns null. */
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
    // The host checks links to other pages in the same window when the browser requests the page.
    if (PAGE_PROTOCOLS.includes(link.protocol) && !isForOtherWindow && !isWindowWanted) return
    event.preventDefault()
    window.open(link.href, isForOtherWindow ? link.target : '')
  }
  listenAtEnd('click', followLink)
  listenAtEnd('auxclick', followLink)
}

/**
 * Calls the listener after all handlers of the page, which may call `preventDefault`. They may also stop the event early, as in a
 * clickable row with a link, so there is a listener at each element on the event's path.
 */
function listenAtEnd(type: 'click' | 'auxclick', listener: (event: MouseEvent) => void) {
  const onStart = (event: MouseEvent) => {
    const way = new AbortController()
    const onStep = () => {
      // `cancelBubble` is true after `stopPropagation`: then no further element gets the event.
      if (!event.cancelBubble && event.currentTarget !== window) return
      way.abort()
      listener(event)
    }
    // Added only now, these listeners run after those of the page.
    for (const step of event.composedPath()) step.addEventListener(type, onStep, { signal: way.signal })
  }
  window.addEventListener(type, onStart, { capture: true })
}
