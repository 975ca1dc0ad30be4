/**
 * Aborts with the first of the given signals, and for its reason. `AbortSignal.any` would lose time limits: Node forgets
 * an `AbortSignal.timeout` to which nobody listens, and that does not.
 */
export function joinSignals(...signals: (AbortSignal | undefined)[]): AbortSignal {
  const joined = new AbortController()
  for (const signal of signals) {
    if (signal?.aborted) joined.abort(signal.reason)
    // Those that live on keep nothing of this one.
    signal?.addEventListener('abort', () => joined.abort(signal.reason), { signal: joined.signal })
  }
  return joined.signal
}
