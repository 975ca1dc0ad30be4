import { CancelledException, NetworkException, type Exception, type NetworkExceptions } from '#shared/exceptions/Exception'
import { NetworkExceptionCode } from '#shared/exceptions/NetworkExceptionCode'
import { CancelledError } from '../tasks/BaseTask.ts'

/** An error of the HTTP client. If the server has answered with an error status, the answer's fields are set. */
interface HttpClientError extends Error {
  code?: string
  statusCode?: number
  body?: unknown
  url?: string | URL
  options?: { method?: string; origin?: string | URL; path?: string }
}

/** Exceptions by the error codes of the HTTP client. Errors from worker threads are no longer instances of its classes. */
const codes: Record<string, NetworkExceptionCode> = {
  UND_ERR_CONNECT_TIMEOUT: NetworkExceptionCode.CONNECTION_TIMED_OUT,
  UND_ERR_SOCKET: NetworkExceptionCode.SOCKET_NOT_CONNECTED,
  UND_ERR_HEADERS_TIMEOUT: NetworkExceptionCode.TIMED_OUT,
  UND_ERR_BODY_TIMEOUT: NetworkExceptionCode.TIMED_OUT,
  UND_ERR_PRX_CONN: NetworkExceptionCode.PROXY_CONNECTION_FAILED,
  UND_ERR_RESPONSE: NetworkExceptionCode.HTTP_STATUS,
}

/** Returns the exception with which pages explain a cancellation or a network failure; undefined for other errors. */
export async function getNormalizeException(error: unknown): Promise<Exception<any> | undefined> {
  if (error instanceof CancelledError) return new CancelledException({ type: 'cancelled' })
  if (error instanceof AggregateError && error.errors.length > 0) return getCommonException(error)
  if (!(error instanceof Error)) return undefined
  const payload = isFromSystem(error) ? getSystemFailure(error) : getHttpFailure(error)
  return payload && new NetworkException(payload, error.message, { cause: error })
}

/** Returns the common reason of several failures, such as a missing connection, if there is one. The user then sees a single failure. */
async function getCommonException({ errors }: AggregateError): Promise<NetworkException | undefined> {
  const reasonOf = ({ code, statusCode }: NetworkExceptions & { statusCode?: number }) => `${code} ${statusCode}`
  const [first, ...others] = await Promise.all(errors.map(getNormalizeException))
  if (!(first instanceof NetworkException)) return undefined
  const isCommon = others.every((other) => other instanceof NetworkException && reasonOf(other.exception) === reasonOf(first.exception))
  return isCommon ? first : undefined
}

function isFromSystem(error: Error): error is NodeJS.ErrnoException {
  const { errno, code } = error as NodeJS.ErrnoException
  return typeof errno === 'number' && typeof code === 'string'
}

function getSystemFailure({ code, syscall }: NodeJS.ErrnoException): NetworkExceptions | undefined {
  // Linux reports EAI_AGAIN if there is no network.
  if ((code === 'ENOTFOUND' || code === 'EAI_AGAIN') && syscall === 'getaddrinfo') return fail(NetworkExceptionCode.DNS_NOTFOUND)
  if (code === 'ECONNRESET') return fail(NetworkExceptionCode.CONNECTION_RESET)
  return undefined
}

function getHttpFailure({ code = '', statusCode = 0, body = '', url, options = {} }: HttpClientError): NetworkExceptions | undefined {
  const known = codes[code]
  if (known !== NetworkExceptionCode.HTTP_STATUS) return known && fail(known)
  const { method = '', origin, path = '' } = options
  return {
    type: 'httpException',
    code: known,
    method,
    url: String(url ?? (origin ? new URL(path, origin) : '')),
    statusCode,
    body: typeof body === 'string' ? body : JSON.stringify(body),
  }
}

const fail = (code: NetworkExceptionCode): NetworkExceptions => ({ type: 'networkException', code })
