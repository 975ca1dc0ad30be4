import { flattenErrors } from '../core/errors/joinErrors.ts'

/**
 * Notes in a failure that no connection to a server came about. Its code would not tell: that depends on the system, on
 * whether there is a proxy, and on what has become of the server's name.
 */
export function markUnreachable(error: Error, origin: string): void {
  // A name with several addresses fails with a group of errors.
  for (const failure of [error, ...flattenErrors([error])] as { cert?: unknown }[]) {
    Object.assign(failure, { unreachable: origin })
    // A stranger's certificate leads back to itself, and so nothing of the error would get out of a worker thread.
    delete failure.cert
  }
}

/** Many servers stand behind another one, which answers so when it does not reach them. That may last for ever. */
const AWAY = [521, 522, 523, 530]

export const isAway = (status: number | undefined) => AWAY.includes(status ?? 0)

/** The origin of the server that could not be reached, if that is the failure. After a redirect it is another than was asked. */
export function getUnreachable(error: unknown): string | undefined {
  const { unreachable, statusCode, url = '' } = error as { unreachable?: string; statusCode?: number; url?: string }
  return unreachable ?? (isAway(statusCode) && URL.canParse(url) ? new URL(url).origin : undefined)
}
