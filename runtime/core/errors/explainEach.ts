import { getNormalizeException } from './getNormalizeException.ts'
import { flattenErrors, joinErrors } from './joinErrors.ts'

/** Replaces each error for which pages have an explanation by the matching exception. A group of errors stays a group. */
export async function explainEach(error: unknown): Promise<unknown> {
  // Errors with `unreachable` stay as they are: that field names the server, which an exception would lose.
  const explain = async (failure: unknown) => ('unreachable' in Object(failure) ? failure : ((await getNormalizeException(failure)) ?? failure))
  return joinErrors(await Promise.all(flattenErrors([error]).map(explain)))
}
