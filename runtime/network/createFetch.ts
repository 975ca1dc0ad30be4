import type { Dispatcher } from 'undici'
import { NetworkException } from '#shared/exceptions/Exception'
import { NetworkExceptionCode } from '#shared/exceptions/NetworkExceptionCode'
import { getNormalizeException } from '../core/errors/getNormalizeException.ts'
import { limitAnswer } from '../core/protocol/readWhole.ts'
import { explainObstacle } from './unreachable.ts'

/** Headers of page requests that are left out, as they describe the page's browser, not the launcher. */
const PAGE_HEADERS = ['origin', 'sec-ch-ua', 'sec-ch-ua-mobile', 'sec-ch-ua-platform']

/** Creates the `fetch` for everything but downloads, with the same proxy, and with errors that can be shown to the user. */
export function createFetch(dispatcher: Dispatcher, userAgent: string): typeof fetch {
  // Adapts the older kind of request handlers that Node's built-in `fetch` uses.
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
    // A request with a body is not repeated: the body may be a stream, which cannot be sent twice.
    const hasBody = options?.body || (address instanceof Request && address.body)
    return hasBody ? send() : send().catch((error) => (isLostConnection(error) ? send() : Promise.reject(error)))
  }
}

const isLostConnection = (error: unknown) =>
  error instanceof NetworkException &&
  ([NetworkExceptionCode.CONNECTION_RESET, NetworkExceptionCode.SOCKET_NOT_CONNECTED].includes(error.exception.code) ||
    // A proxy has reset the connection while it was asked for a tunnel.
    Object(Object(error.cause).cause).code === 'ECONNRESET')
