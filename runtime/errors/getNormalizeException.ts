/*
 * Turns errors of the HTTP client and of the system into exceptions that a page can show. A
 * cancellation is recognised first; another error goes either to the table of system codes or to
 * that of undici's error classes, and the code found there is wrapped with the original error as
 * its cause. An error that neither table knows gives undefined.
 */
import { errors } from 'undici'
import { CancelledException, NetworkException, type Exception, type NetworkExceptions } from '#shared/exceptions/Exception'
import { NetworkExceptionCode } from '#shared/exceptions/NetworkExceptionCode'
import { CancelledError } from '../tasks/BaseTask.ts'

/** What the HTTP client, or whoever called it, may leave on an error for an answer that was no success. */
type StatusError = InstanceType<typeof errors.ResponseError> & {
  url?: string | URL
  options?: { method?: string; origin?: string | URL; path?: string }
}

/** The exception by which a page explains a cancellation or a network failure to the user; nothing for other errors. */
export async function getNormalizeException(error: unknown): Promise<Exception<any> | undefined> {
  if (error instanceof CancelledError) return new CancelledException({ type: 'cancelled' })
  const payload = isSystemError(error) ? getSystemFailure(error) : getHttpFailure(error)
  // Both tables yield a payload only for instances of Error, so the cast to read `message` holds.
  return payload && new NetworkException(payload, (error as Error).message, { cause: error })
}

function isSystemError(error: unknown): error is NodeJS.ErrnoException {
  // The numeric `errno` is needed too, because undici's own errors also carry a string `code` and
  // belong to the other table.
  return error instanceof Error && 'errno' in error && typeof error.errno === 'number' && 'code' in error && typeof error.code === 'string'
}

function getSystemFailure({ code, syscall }: NodeJS.ErrnoException): NetworkExceptions | undefined {
  if (code === 'ENOTFOUND' && syscall === 'getaddrinfo') return fail(NetworkExceptionCode.DNS_NOTFOUND)
  if (code === 'ECONNRESET') return fail(NetworkExceptionCode.CONNECTION_RESET)
  return undefined
}

function getHttpFailure(error: unknown): NetworkExceptions | undefined {
  if (error instanceof errors.ConnectTimeoutError) return fail(NetworkExceptionCode.CONNECTION_TIMED_OUT)
  if (error instanceof errors.SocketError) return fail(NetworkExceptionCode.SOCKET_NOT_CONNECTED)
  if (error instanceof errors.HeadersTimeoutError || error instanceof errors.BodyTimeoutError) return fail(NetworkExceptionCode.TIMED_OUT)
  if (error instanceof errors.ResponseError) return getStatusFailure(error as StatusError)
  return undefined
}

const fail = (code: NetworkExceptionCode): NetworkExceptions => ({ type: 'networkException', code })

function getStatusFailure({ statusCode, body, url, options = {} }: StatusError): NetworkExceptions {
  // The defaults let an error without request options pass. If it has no `url`, one is built from
  // origin and path; without an origin it stays empty.
  const { method = '', origin, path = '' } = options
  return {
    type: 'httpException',
    code: NetworkExceptionCode.HTTP_STATUS,
    method,
    url: String(url ?? (origin ? new URL(path, origin) : '')),
    statusCode: statusCode ?? 0,
    body: typeof body === 'string' ? body : JSON.stringify(body ?? ''),
  }
}
