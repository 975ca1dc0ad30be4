import { getNormalizeException } from './getNormalizeException.ts'
import { flattenErrors, joinErrors } from './joinErrors.ts'

/** The same failure, or several, with the exception in place of each that pages can explain. */
export async function explainEach(error: unknown): Promise<unknown> {
  // An exception would not name a server that cannot be reached.
  const explain = async (failure: unknown) => ('unreachable' in Object(failure) ? failure : ((await getNormalizeException(failure)) ?? failure))
  return joinErrors(await Promise.all(flattenErrors([error]).map(explain)))
}
