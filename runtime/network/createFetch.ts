import type { Dispatcher } from 'undici'
import { NetworkException } from '#shared/exceptions/Exception'
import { NetworkExceptionCode } from '#shared/exceptions/NetworkExceptionCode'
import { getNormalizeException } from '../core/errors/getNormalizeException.ts'
import { limitAnswer } from '../core/protocol/readWhole.ts'
import { explainObstacle } from './unreachable.ts'

/** Headers by which the browser of a page speaks of itself; other sites would take them for the launcher's. */
const PAGE_HEADERS = ['origin', 'sec-ch-ua', 'sec-ch-ua-mobile', 'sec-ch-ua-platform']

/** The `fetch` for all that is no download: over the same connections and the same proxy, with failures that pages can name. */
export function createFetch(dispatcher: Dispatcher, userAgent: string): typeof fetch {
  // Wraps the request handlers of the built-in `fetch`, which are of an older kind.
  const compatible = dispatcher.compose((dispatch) => (options, handler) => dispatch(options, handler))

  return async (address, options) => {
    const headers = new Headers(options?.headers ?? (address instanceof Request ? address.headers : undefined))
    for (const name of PAGE_HEADERS) headers.delete(name)
    if (!headers.has('user-agent')) headers.set('user-agent', userAgent)
    const send = async () => {
      try {
        return limitAnswer(await fetch(address, { ...options, headers, dispatcher: compatible } as RequestInit))
      } catch (error) {
        throw explainObstacle(error) ?? (await getNormalizeException((error as Error).cause)) ?? error
      }
    }
    // A body may be a stream, which can be sent only once.
    const hasBody = options?.body || (address instanceof Request && address.body)
    return hasBody ? send() : send().catch((error) => (isLostConnection(error) ? send() : Promise.reject(error)))
  }
}

const isLostConnection = (error: unknown) =>
  error instanceof NetworkException && [NetworkExceptionCode.CONNECTION_RESET, NetworkExceptionCode.SOCKET_NOT_CONNECTED].includes(error.exception.code)
