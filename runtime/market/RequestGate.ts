import { setTimeout } from 'node:timers/promises'
import pLimit from 'p-limit'
import { dropAnswer, type ProtocolAnswer } from '../core/protocol/LauncherProtocolHandler.ts'

const OPEN_REQUESTS = 8

/** Maximum time that a request waits for a market with a rate limit, in ms. A request that would wait longer fails. */
const LONGEST_WAIT = 10_000

/** Pause after a refusal without a time for the next attempt, in ms. */
const USUAL_WAIT = 5000

/** Maximum pause between requests, in ms. A market's wrong answer could otherwise block it until the launcher exits. */
const LONGEST_PAUSE = 5 * 60_000

const TOO_MANY_REQUESTS = 429

/** Limits the requests to one market to what the market allows. */
export class RequestGate {
  private readonly limit = pLimit(OPEN_REQUESTS)
  /** Time of the next allowed request, in ms of `performance.now()`, as the system's clock may be changed. */
  private opensAt = 0

  /** Sends a request. While the market is blocked for longer than `LONGEST_WAIT`, answers with status 429 without sending it. */
  send(ask: () => Promise<ProtocolAnswer>): Promise<ProtocolAnswer> {
    return this.limit(async () => {
      const refusal = await this.waitUntilOpen()
      if (refusal) return refusal
      const answer = await this.follow(ask())
      if (answer.status !== TOO_MANY_REQUESTS) return answer
      dropAnswer(answer)
      return (await this.waitUntilOpen()) ?? this.follow(ask())
    })
  }

  private async waitUntilOpen(): Promise<ProtocolAnswer | undefined> {
    const wait = this.opensAt - performance.now()
    if (wait <= 0) return undefined
    if (wait <= LONGEST_WAIT) return void (await setTimeout(wait))
    const seconds = Math.ceil(wait / 1000)
    const headers = { 'content-type': 'text/plain', 'retry-after': `${seconds}` }
    return { status: TOO_MANY_REQUESTS, headers, body: `Too many requests. Try again in ${seconds} seconds.` }
  }

  /** Reads from a market's answer when the next request is allowed. */
  private async follow(asked: Promise<ProtocolAnswer>): Promise<ProtocolAnswer> {
    const answer = await asked
    const { 'x-ratelimit-remaining': remaining, 'x-ratelimit-reset': reset, 'retry-after': retryAfter } = answer.headers
    if (answer.status === TOO_MANY_REQUESTS || remaining === '0') {
      const wait = Number(reset ?? retryAfter) * 1000
      this.opensAt = performance.now() + (wait >= 0 ? Math.min(wait, LONGEST_PAUSE) : USUAL_WAIT)
    }
    return answer
  }
}
