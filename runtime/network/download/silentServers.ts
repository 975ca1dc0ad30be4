import { tryParseUrl } from '#shared/util/tryParseUrl'
import { flattenErrors } from '../../core/errors/joinErrors.ts'

/** How long a server counts as silent, or as one that answers, in milliseconds. */
const MEMORY = 5 * 60_000

const TIMEOUTS = ['UND_ERR_CONNECT_TIMEOUT', 'UND_ERR_HEADERS_TIMEOUT', 'UND_ERR_BODY_TIMEOUT']

/** How each server was when it was last asked, by origin. */
const outcomes = new Map<string, { isSilence: boolean; time: number }>()

const getOrigin = (url: string) => tryParseUrl(url)?.origin ?? ''

function wasSilent(url: string): boolean | undefined {
  const { isSilence, time = -Infinity } = outcomes.get(getOrigin(url)) ?? {}
  return performance.now() - time < MEMORY ? isSilence : undefined
}

/** Whether the server has answered a short time ago. If it takes long now, then because many files share a slow line. */
export const isAnswering = (url: string) => wasSilent(url) === false

/**
 * Takes the address that is to be tried next out of the list: the first whose server is not known to keep silent. To wait
 * for a silent one with each file of a game anew takes hours, even where a mirror has them all.
 */
export function takeNext(urls: string[]): string {
  const index = urls.findIndex((url) => !wasSilent(url))
  return urls.splice(Math.max(index, 0), 1)[0]!
}

/** Remembers whether a server has kept silent, and tells it. */
export function noteOutcome(url: string, error?: unknown): boolean {
  const isSilence = flattenErrors([error]).some((each) => TIMEOUTS.includes(Object(each).code))
  outcomes.set(getOrigin(url), { isSilence, time: performance.now() })
  return isSilence
}
