interface Renewal {
  outcome: Promise<void>
  abort: AbortController
}

/**
 * Lets all who want to renew an account share one renewal. Many a token is good for no more than one: whoever came second
 * would be refused. For the same reason a renewal goes on when nobody waits for it any more.
 */
export class Renewals {
  readonly #running = new Map<string, Renewal>()

  /** @param renew begins one. Once its signal is aborted, the answer no longer counts */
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

  /** For an account that has gone, or has signed in anew. */
  drop(userId: string) {
    this.#running.get(userId)?.abort.abort()
    this.#running.delete(userId)
  }

  /** Ends them all. Waits for those that must not lose their answer. */
  async close() {
    const outcomes = [...this.#running.values()].map(({ outcome }) => outcome)
    for (const userId of this.#running.keys()) this.drop(userId)
    await Promise.allSettled(outcomes)
  }
}
