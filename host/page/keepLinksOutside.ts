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
  listenAtEnd('click', followLink)
  listenAtEnd('auxclick', followLink)
}

/**
 * Hears of an event once the page has handled it, since the page may prevent what would follow. Its way often ends early:
 * a link in a row that can itself be clicked stops the event, and still has to open.
 */
function listenAtEnd(type: 'click' | 'auxclick', listener: (event: MouseEvent) => void) {
  const onStart = (event: MouseEvent) => {
    const way = new AbortController()
    const onStep = () => {
      // Tells whether the event was stopped here.
      if (!event.cancelBubble && event.currentTarget !== window) return
      way.abort()
      listener(event)
    }
    // Whoever is added now is the last to be called at each step.
    for (const step of event.composedPath()) step.addEventListener(type, onStep, { signal: way.signal })
  }
  window.addEventListener(type, onStart, { capture: true })
}
