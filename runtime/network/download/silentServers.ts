import { tryParseUrl } from '#shared/util/tryParseUrl'
import { flattenErrors } from '../../core/errors/joinErrors.ts'

/** How long a server counts as silent, in milliseconds. */
const MEMORY = 5 * 60_000
/** How long a server counts as one that answers. One that has fallen silent is not to be waited for with a whole game. */
const TRUST = 10_000

const TIMEOUTS = ['UND_ERR_CONNECT_TIMEOUT', 'UND_ERR_HEADERS_TIMEOUT', 'UND_ERR_BODY_TIMEOUT']

/** How each server was when it was last asked, by origin. */
const outcomes = new Map<string, { isSilence: boolean; time: number }>()

function hasBeen(isSilence: boolean, url: string, memory: number): boolean {
  const last = outcomes.get(tryParseUrl(url)?.origin ?? '')
  return last?.isSilence === isSilence && performance.now() - last.time < memory
}

/** Whether the server has answered just now. If it takes long with a file, then because many files share a slow line. */
export const isAnswering = (url: string) => hasBeen(false, url, TRUST)

/**
 * Takes the address that is to be tried next out of the list: the first whose server is not known to keep silent. To wait
 * for a silent one with each file of a game anew takes hours, even where a mirror has them all.
 */
export function takeNext(urls: string[]): string {
  const index = urls.findIndex((url) => !hasBeen(true, url, MEMORY))
  return urls.splice(Math.max(index, 0), 1)[0]!
}

/** Remembers whether a server has kept silent, and tells it. */
export function noteOutcome(url: string, error?: unknown): boolean {
  const isSilence = flattenErrors([error]).some((each) => TIMEOUTS.includes(Object(each).code))
  outcomes.set(tryParseUrl(url)?.origin ?? '', { isSilence, time: performance.now() })
  return isSilence
}
