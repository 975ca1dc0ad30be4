interface Renewal {
  outcome: Promise<void>
  abort: AbortController
}

/**
 * Runs one renewal for all callers that want to renew the same account, and continues even if none waits for it any more. Many
 * tokens can be used only once, so a second renewal would be refused.
 */
export class Renewals {
  readonly #running = new Map<string, Renewal>()

  /** @param renew starts a renewal. Once the signal is aborted, its result no longer counts */
  share(userId: string, renew: (signal: AbortSignal) => Promise<void>): Promise<void> {
    const running = this.#running.get(userId)
    if (running) return running.outcome
    const abort = new AbortController()
    const renewal: Renewal = {
      abort,
      outcome: renew(abort.signal).finally(() => {
        if (this.#running.get(userId) === renewal) this.#running.delete(userId)
      }),
    }
    this.#running.set(userId, renewal)
    return renewal.outcome
  }

  /** Ignores the result of a running renewal, because the account was removed or has signed in again. */
  drop(userId: string) {
    this.#running.get(userId)?.abort.abort()
    this.#running.delete(userId)
  }

  /** Ends all renewals. Waits for their answers, which may contain new tokens. */
  async close() {
    const outcomes = [...this.#running.values()].map(({ outcome }) => outcome)
    for (const userId of this.#running.keys()) this.drop(userId)
    await Promise.allSettled(outcomes)
  }
}
