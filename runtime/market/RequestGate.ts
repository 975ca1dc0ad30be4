import { setTimeout } from 'node:timers/promises'
import pLimit from 'p-limit'
import { dropAnswer, type ProtocolAnswer } from '../core/protocol/LauncherProtocolHandler.ts'

const OPEN_REQUESTS = 8

/** How long a request waits for a market that has had enough. Beyond that, users want to know rather than to wait. */
const LONGEST_WAIT = 10_000

/** What a market's refusal means that does not say when it will answer again. */
const USUAL_WAIT = 5000

/** A market that names a longer time has miscounted, and would stay shut for as long as the launcher runs. */
const LONGEST_PAUSE = 5 * 60_000

const TOO_MANY_REQUESTS = 429

/** Sends the requests to one market, as many as it allows. */
export class RequestGate {
  private readonly limit = pLimit(OPEN_REQUESTS)
  /** By a clock that nobody sets. */
  private opensAt = 0

  /** Answers with status 429, without asking the market, while it wants no more requests for a longer time. */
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

  /** Learns from an answer how long to leave the market alone. */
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
