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

/** The origin of the server that could not be reached, if that is the failure. After a redirect it is another than was asked. */
export const getUnreachable = (error: unknown) => (error as { unreachable?: string }).unreachable
