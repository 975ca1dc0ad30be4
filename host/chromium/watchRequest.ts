import type { Connection } from 'puppeteer-core/internal/cdp/Connection.js'

const INTERVAL = 250

/**
 * Tells when the page gives up a request that the browser has paused. The browser says nothing then: it only forgets the request.
 * @returns a function that ends the watch
 */
export function watchRequest(connection: Connection, requestId: string, onGivenUp: () => void): () => void {
  let isWatching = true
  const timer = setInterval(() => {
    // There is no body yet, so this changes nothing and always fails. The reason tells whether the request is still known.
    connection.send('Fetch.getResponseBody', { requestId }).catch((error: Error) => {
      if (isWatching && (connection._closed || error.message.includes('Invalid InterceptionId'))) onGivenUp()
    })
  }, INTERVAL).unref()
  return () => {
    isWatching = false
    clearInterval(timer)
  }
}
