import type { Dispatcher, RetryHandler } from 'undici'
import type { ConnectionPool } from './ConnectionPool.ts'

/** Prevents retries while the value is true. */
export interface NoRetryOption {
  noRetry?: { value: boolean }
}

type FailedRequest = Error & { code?: string; statusCode?: number; headers?: Record<string, string | undefined> }

/** Code of the HTTP client for a status that may be retried. */
const RETRYABLE_STATUS = 'UND_ERR_REQ_RETRY'

export function createRetryDecision(findPool: (origin: string | URL) => ConnectionPool | undefined): RetryHandler.RetryCallback {
  return (error, { state: { counter }, opts }, callback) => {
    const { code, statusCode, headers } = error as FailedRequest
    const { origin, method, noRetry, retryOptions } = opts as Dispatcher.DispatchOptions & NoRetryOption & typeof opts
    // The HTTP client has set defaults for all of them.
    const { maxRetries, minTimeout, maxTimeout, timeoutFactor, statusCodes, errorCodes, methods } = retryOptions as Required<RetryHandler.RetryOptions>

    const isWorthwhile = () => {
      if (noRetry?.value) return false
      if (code && code !== RETRYABLE_STATUS && !errorCodes.includes(code)) {
        // A host that accepts no new connection may still be alive: then others are still open.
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

/** Returns the delay that the server asks for, in ms. The header contains seconds or a date. */
function readRetryAfter(header = ''): number {
  const seconds = Number(header)
  return Number.isNaN(seconds) ? Date.parse(header) - Date.now() : seconds * 1000
}
