/**
 * Returns a signal that aborts with the first of the given signals, and with its reason. `AbortSignal.any` would lose timeouts: Node
 * garbage-collects an `AbortSignal.timeout` without listeners, and `any` adds none.
 */
export function joinSignals(...signals: (AbortSignal | undefined)[]): AbortSignal {
  const joined = new AbortController()
  for (const signal of signals) {
    if (signal?.aborted) joined.abort(signal.reason)
    // The listener is removed when the joined signal aborts, so that long-lived signals do not collect listeners.
    signal?.addEventListener('abort', () => joined.abort(signal.reason), { signal: joined.signal })
  }
  return joined.signal
}
