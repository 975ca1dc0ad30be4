/** Returns the result of the promise, but rejects with the signal's reason as soon as it is aborted. */
export async function unlessAborted<Value>(work: Promise<Value>, signal?: AbortSignal | null): Promise<Value> {
  let giveUp = () => {}
  const aborted = new Promise<never>((_resolve, reject) => (giveUp = () => reject(signal?.reason)))
  signal?.addEventListener('abort', giveUp)
  if (signal?.aborted) giveUp()
  return Promise.race([work, aborted]).finally(() => signal?.removeEventListener('abort', giveUp))
}
