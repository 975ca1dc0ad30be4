import { NetworkException } from '#shared/exceptions/Exception'
import { NetworkExceptionCode } from '#shared/exceptions/NetworkExceptionCode'
import { isObstacle, STRANGE_CERTIFICATE } from '#shared/network/obstacles'
import { flattenErrors } from '../core/errors/joinErrors.ts'

/** How the codes of all failures begin or end that are about a certificate. */
const CERTIFICATE = /CERT|_LEAF_SIGNATURE$/

/**
 * Notes in a failure that no connection to a server came about. Its code would not tell: that depends on the system, on
 * whether there is a proxy, and on what has become of the server's name. What the user can mend gets the status of an
 * answer that would say the same.
 */
export function markUnreachable(error: Error, origin: string): void {
  // A name with several addresses fails with a group of errors.
  for (const failure of [error, ...flattenErrors([error])] as { code?: string; cert?: unknown }[]) {
    Object.assign(failure, { unreachable: origin })
    if (CERTIFICATE.test(failure.code ?? '')) Object.assign(failure, { statusCode: STRANGE_CERTIFICATE })
    // A stranger's certificate leads back to itself, and so nothing of the error would get out of a worker thread.
    delete failure.cert
  }
}

/** The exception for a failure that the user can mend. What has led to it may lie deep within. */
export function explainObstacle(error: unknown): NetworkException | undefined {
  const { unreachable: url = '', statusCode, message, cause } = Object(error) as Error & { unreachable?: string; statusCode?: number }
  if (!isObstacle(statusCode)) return cause ? explainObstacle(cause) : undefined
  const exception = { type: 'httpException', code: NetworkExceptionCode.HTTP_STATUS, method: '', url, statusCode, body: '' } as const
  return new NetworkException(exception, message, { cause: error })
}

/** Many servers stand behind another one, which answers so when it does not reach them. That may last for ever. */
const AWAY = [521, 522, 523, 530]

export const isAway = (status: number | undefined) => AWAY.includes(status ?? 0)

/** The origin of the server that could not be reached, if that is the failure. After a redirect it is another than was asked. */
export function getUnreachable(error: unknown): string | undefined {
  const { unreachable, statusCode, url = '' } = error as { unreachable?: string; statusCode?: number; url?: string }
  return unreachable ?? (isAway(statusCode) && URL.canParse(url) ? new URL(url).origin : undefined)
}
