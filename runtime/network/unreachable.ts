import { NetworkException } from '#shared/exceptions/Exception'
import { NetworkExceptionCode } from '#shared/exceptions/NetworkExceptionCode'
import { isObstacle, STRANGE_CERTIFICATE } from '#shared/network/obstacles'
import { flattenErrors } from '../core/errors/joinErrors.ts'

/** Matches the codes of all errors that concern a certificate. */
const CERTIFICATE = /CERT|_LEAF_SIGNATURE$/

/**
 * Marks an error as a failed connection. Its code alone does not tell, as it depends on the system, the proxy and the server's
 * name. Problems with a certificate also get an HTTP status, by which the user is told of them.
 * @param origin the server that could not be reached, unless the error already names its proxy
 */
export function markUnreachable(error: Error, origin: string): void {
  // For a host with several addresses, the error contains one for each.
  for (const failure of [error, ...flattenErrors([error])] as { code?: string; cert?: unknown; unreachable?: string }[]) {
    failure.unreachable ??= origin
    if (CERTIFICATE.test(failure.code ?? '')) Object.assign(failure, { statusCode: STRANGE_CERTIFICATE })
    // A self-signed certificate contains itself, so the error could not be sent from a worker thread.
    delete failure.cert
  }
}

/** Returns an exception for a problem that the user can solve. It may be nested in the causes of the error. */
export function explainObstacle(error: unknown): NetworkException | undefined {
  const { unreachable: url = '', statusCode, message, cause } = Object(error) as Error & { unreachable?: string; statusCode?: number }
  if (!isObstacle(statusCode)) return cause ? explainObstacle(cause) : undefined
  const exception = { type: 'httpException', code: NetworkExceptionCode.HTTP_STATUS, method: '', url, statusCode, body: '' } as const
  return new NetworkException(exception, message, { cause: error })
}

/** Statuses with which a CDN reports that it cannot reach the real server. That may last for ever. */
const AWAY = [521, 522, 523, 530]

export const isAway = (status: number | undefined) => AWAY.includes(status ?? 0)

/** Returns the origin of the server that could not be reached. After a redirect, this is not the requested one. */
export function getUnreachable(error: unknown): string | undefined {
  const { unreachable, statusCode, url = '' } = error as { unreachable?: string; statusCode?: number; url?: string }
  return unreachable ?? (isAway(statusCode) && URL.canParse(url) ? new URL(url).origin : undefined)
}
