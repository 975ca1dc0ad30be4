import { tryParseUrl } from '#shared/util/tryParseUrl'
import { flattenErrors } from '../../core/errors/joinErrors.ts'

/** How long a server counts as silent after a timeout, in ms. */
const MEMORY = 5 * 60_000

const TIMEOUTS = ['UND_ERR_CONNECT_TIMEOUT', 'UND_ERR_HEADERS_TIMEOUT', 'UND_ERR_BODY_TIMEOUT']

/** Time of each server's last timeout, by origin. */
const silent = new Map<string, number>()

const getOrigin = (url: string) => tryParseUrl(url)?.origin ?? ''

export const isSilence = (error: unknown) => flattenErrors([error]).some((each) => TIMEOUTS.includes(Object(each).code))

/**
 * Removes and returns the next URL to try: the first whose server does not count as silent. Waiting for a silent server with
 * each file of a game would take hours.
 */
export function takeNext(urls: string[]): string {
  const index = urls.findIndex((url) => !(performance.now() - silent.get(getOrigin(url))! < MEMORY))
  return urls.splice(Math.max(index, 0), 1)[0]!
}

export function noteOutcome(url: string, error?: unknown) {
  if (isSilence(error)) silent.set(getOrigin(url), performance.now())
  else silent.delete(getOrigin(url))
}
