import type { Connection } from 'puppeteer-core/internal/cdp/Connection.js'

const INTERVAL = 250

/**
 * Calls `onGivenUp` when the page cancels a request that the browser has paused: the browser sends no event for that.
 * @returns a function that ends the watch
 */
export function watchRequest(connection: Connection, requestId: string, onGivenUp: () => void): () => void {
  let isWatching = true
  const timer = setInterval(() => {
    // A paused request has no body yet, so this always fails. The error tells whether the browser still knows the request.
    connection.send('Fetch.getResponseBody', { requestId }).catch((error: Error) => {
      if (isWatching && (connection._closed || error.message.includes('Invalid InterceptionId'))) onGivenUp()
    })
  }, INTERVAL).unref()
  return () => {
    isWatching = false
    clearInterval(timer)
  }
}
