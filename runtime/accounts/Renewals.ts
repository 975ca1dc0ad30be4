interface Renewal {
  outcome: Promise<void>
  abort: AbortController
}

/**
 * Renews each account's tokens only once for all callers that want it, and continues even if none waits any more. Many tokens can
 * be used only once, so a second renewal would be refused.
 */
export class Renewals {
  readonly #running = new Map<string, Renewal>()

  /** @param renew renews the account's tokens. Once the signal is aborted, its result no longer counts */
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

  /** Ignores the result of an account's running renewal, because the account was removed or has signed in again. */
  drop(userId: string) {
    this.#running.get(userId)?.abort.abort()
    this.#running.delete(userId)
  }

  /** Ends the renewals of all accounts. Waits for the services' answers, which may contain new tokens. */
  async close() {
    const outcomes = [...this.#running.values()].map(({ outcome }) => outcome)
    for (const userId of this.#running.keys()) this.drop(userId)
    await Promise.allSettled(outcomes)
  }
}
