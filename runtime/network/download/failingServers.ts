import { flattenErrors } from '../../core/errors/joinErrors.ts'
import { isLost } from './waitForNetwork.ts'

/** How long a server is tried last after its last failure, in ms. */
const MEMORY = 5 * 60_000
/** After so many lost connections in a row, a server is tried last. */
const MAX_FAILURES = 3

const TIMEOUTS = ['UND_ERR_CONNECT_TIMEOUT', 'UND_ERR_HEADERS_TIMEOUT', 'UND_ERR_BODY_TIMEOUT']

/** Number of lost connections in a row, and the time of the last one, by origin. */
const failures = new Map<string, { count: number; time: number }>()

const getOrigin = (url: string) => /^\w+:\/\/[^/]+/.exec(url)?.[0] ?? ''

export const isSilence = (error: unknown) => flattenErrors([error]).some((each) => TIMEOUTS.includes(Object(each).code))

/**
 * Removes and returns the next URL to try: the first whose server does not keep failing. Waiting for such a server with each
 * file of a game would take hours.
 */
export function takeNext(urls: string[]): string {
  const index = urls.findIndex((url) => {
    const failure = failures.get(getOrigin(url))
    return !failure || failure.count < MAX_FAILURES || performance.now() - failure.time > MEMORY
  })
  return urls.splice(Math.max(index, 0), 1)[0]!
}

/** Remembers whether a server has failed. Each timeout takes seconds, so a single one is enough. */
export function noteOutcome(url: string, error?: unknown) {
  const origin = getOrigin(url)
  if (!error || !isLost(error)) return void failures.delete(origin)
  const count = isSilence(error) ? MAX_FAILURES : (failures.get(origin)?.count ?? 0) + 1
  failures.set(origin, { count, time: performance.now() })
}
