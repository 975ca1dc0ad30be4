import { tryParseUrl } from '#shared/util/tryParseUrl'
import { flattenErrors } from '../../core/errors/joinErrors.ts'

/** How long a server counts as silent, in milliseconds. */
const MEMORY = 5 * 60_000

const TIMEOUTS = ['UND_ERR_CONNECT_TIMEOUT', 'UND_ERR_HEADERS_TIMEOUT', 'UND_ERR_BODY_TIMEOUT']

/** When each server was found silent, by origin. */
const silent = new Map<string, number>()

const getOrigin = (url: string) => tryParseUrl(url)?.origin ?? ''

export const isSilence = (error: unknown) => flattenErrors([error]).some((each) => TIMEOUTS.includes(Object(each).code))

/**
 * Takes the address that is to be tried next out of the list: the first whose server is not known to keep silent. To wait
 * for a silent one with each file of a game anew takes hours, even where a mirror has them all.
 */
export function takeNext(urls: string[]): string {
  const index = urls.findIndex((url) => !(performance.now() - silent.get(getOrigin(url))! < MEMORY))
  return urls.splice(Math.max(index, 0), 1)[0]!
}

/** Remembers whether a server has kept silent. */
export function noteOutcome(url: string, error?: unknown) {
  if (isSilence(error)) silent.set(getOrigin(url), performance.now())
  else silent.delete(getOrigin(url))
}
