/** Fails at once when the signal does, whatever the work is at. */
export async function unlessAborted<Value>(work: Promise<Value>, signal?: AbortSignal): Promise<Value> {
  let giveUp = () => {}
  const aborted = new Promise<never>((_resolve, reject) => (giveUp = () => reject(signal?.reason)))
  signal?.addEventListener('abort', giveUp)
  if (signal?.aborted) giveUp()
  return Promise.race([work, aborted]).finally(() => signal?.removeEventListener('abort', giveUp))
}
