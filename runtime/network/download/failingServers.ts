import { flattenErrors } from '../../core/errors/joinErrors.ts'
import { isLost } from './waitForNetwork.ts'

/** How long a server is tried last after its last lost connection, in ms. */
const LOST_MEMORY = 5 * 60_000
/** How long files are not requested again from a server after it has refused others for good, in ms. */
const GIVEN_UP_MEMORY = 3000
/** Number of lost connections or given up files in a row that count. */
const MAX_FAILURES = 3

const TIMEOUTS = ['UND_ERR_CONNECT_TIMEOUT', 'UND_ERR_HEADERS_TIMEOUT', 'UND_ERR_BODY_TIMEOUT']

/** Numbers of lost connections and of given up files since the last success, and the time of the last failure, by origin. */
const failures = new Map<string, { lost: number; givenUp: number; time: number }>()

const getOrigin = (url: string) => /^\w+:\/\/[^/]+/.exec(url)?.[0] ?? ''

/** Whether the server has not answered in time. The timeout of a proxy is the cause of an error with another code. */
export const isSilence = (error: unknown): boolean =>
  flattenErrors([error]).some((each) => TIMEOUTS.includes(Object(each).code) || (each instanceof Error && isSilence(each.cause)))

function hasFailed(url: string, kind: 'lost' | 'givenUp', memory: number): boolean {
  const failure = failures.get(getOrigin(url))
  return !!failure && failure[kind] >= MAX_FAILURES && performance.now() - failure.time < memory
}

/**
 * Removes and returns the next request: the first whose server does not keep failing. Waiting for such a server with each file
 * of a game would take hours.
 */
export function takeNext<Request extends { url: string }>(requests: Request[]): Request | undefined {
  const index = requests.findIndex(({ url }) => !hasFailed(url, 'lost', LOST_MEMORY))
  return requests.splice(Math.max(index, 0), 1)[0]
}

/** Whether a server has just failed for several files although each was requested again. A game has thousands of others. */
export const isHopeless = (url: string) => hasFailed(url, 'givenUp', GIVEN_UP_MEMORY)

export const noteSuccess = (url: string) => void failures.delete(getOrigin(url))

/** Remembers that a server has failed. Each timeout takes seconds, so a single one is enough. */
export function noteFailure(url: string, error: unknown, isGivenUp: boolean) {
  const time = performance.now()
  const last = failures.get(getOrigin(url)) ?? { lost: 0, givenUp: 0, time }
  const lost = isSilence(error) ? MAX_FAILURES : last.lost + 1
  const givenUp = time - last.time < GIVEN_UP_MEMORY ? last.givenUp : 0
  failures.set(getOrigin(url), { lost: isLost(error) ? lost : 0, givenUp: givenUp + Number(isGivenUp), time })
}
