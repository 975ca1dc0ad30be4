/** Returns the result of the promise, but rejects as soon as the signal is aborted, such as when the user ends a sign-in. */
export async function unlessAborted<Value>(work: Promise<Value>, signal?: AbortSignal): Promise<Value> {
  let giveUp = () => {}
  const aborted = new Promise<never>((_resolve, reject) => (giveUp = () => reject(signal?.reason)))
  signal?.addEventListener('abort', giveUp)
  if (signal?.aborted) giveUp()
  return Promise.race([work, aborted]).finally(() => signal?.removeEventListener('abort', giveUp))
}
