import { getNormalizeException } from './getNormalizeException.ts'
import { flattenErrors, joinErrors } from './joinErrors.ts'

/** Replaces each error by the exception with which pages explain it, if there is one. A group of errors stays a group. */
export async function explainEach(error: unknown): Promise<unknown> {
  // Errors with `unreachable` stay as they are: that field names the server, which an exception would lose.
  const explain = async (failure: unknown) => ('unreachable' in Object(failure) ? failure : ((await getNormalizeException(failure)) ?? failure))
  return joinErrors(await Promise.all(flattenErrors([error]).map(explain)))
}
