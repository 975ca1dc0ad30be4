import type { Dispatcher, RetryHandler } from 'undici'
import type { ConnectionPool } from './ConnectionPool.ts'

/** A request option: while its value is true, the request fails at its first failure. */
export interface NoRetryOption {
  noRetry?: { value: boolean }
}

type FailedRequest = Error & { code?: string; statusCode?: number; headers?: Record<string, string | undefined> }

/** How the HTTP client says that an answer's status is one of those that are worth another try. */
const RETRYABLE_STATUS = 'UND_ERR_REQ_RETRY'

/** Decides whether a request that failed is sent again, and when. */
export function createRetryDecision(findPool: (origin: string | URL) => ConnectionPool | undefined): RetryHandler.RetryCallback {
  return (error, { state: { counter }, opts }, callback) => {
    const { code, statusCode, headers } = error as FailedRequest
    const { origin, method, noRetry, retryOptions } = opts as Dispatcher.DispatchOptions & NoRetryOption & typeof opts
    // The retry stage has filled all of them.
    const { maxRetries, minTimeout, maxTimeout, timeoutFactor, statusCodes, errorCodes, methods } = retryOptions as Required<RetryHandler.RetryOptions>

    const isWorthwhile = () => {
      if (noRetry?.value) return false
      if (code && code !== RETRYABLE_STATUS && !errorCodes.includes(code)) {
        // A host that takes no new connection may still be alive: its open ones tell.
        if (code !== 'UND_ERR_CONNECT_TIMEOUT' || !origin) return false
        if (findPool(origin)?.isUnused ?? true) return false
      }
      if (Array.isArray(methods) && !methods.includes(method as never)) return false
      if (statusCode !== undefined && Array.isArray(statusCodes) && !statusCodes.includes(statusCode)) return false
      return counter <= maxRetries
    }

    if (!isWorthwhile()) return callback(error)
    const wanted = readRetryAfter(headers?.['retry-after'])
    const backOff = minTimeout * timeoutFactor ** (counter - 1)
    setTimeout(callback, Math.min(wanted > 0 ? wanted : backOff, maxTimeout), null)
  }
}

/** The wait that the server asks for, in milliseconds: it names seconds or a date. */
function readRetryAfter(header = ''): number {
  const seconds = Number(header)
  return Number.isNaN(seconds) ? Date.parse(header) - Date.now() : seconds * 1000
}
