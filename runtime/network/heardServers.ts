/** How long a server counts as one that was answering, in milliseconds. */
const MEMORY = 60_000
const TICK = 1000

/** When each server was last heard on this thread, by origin. */
const heard = new Map<string, number>()
let downloads = 0
let timer: NodeJS.Timeout | undefined

export const noteHeard = (origin: string) => void heard.set(origin, performance.now())

/** Whoever asks for a server that is known to be away does not wait for it again. */
export const forgetServer = (origin: string) => void heard.delete(origin)

/** For how long nothing has come from a server, on any connection. */
export const getSilence = (origin: string) => performance.now() - (heard.get(origin) ?? -Infinity)

/** Whether a server was answering until a moment ago. If it no longer does, then it is likely to come back. */
export const wasAnswering = (origin: string) => getSilence(origin) < MEMORY

/** The server that was heard last, if there was a network a moment ago. */
export function getLastHeard(): string | undefined {
  const [last] = [...heard.keys()].sort((one, other) => getSilence(one) - getSilence(other))
  return last && wasAnswering(last) ? last : undefined
}

/**
 * Leaves the time out in which the machine sleeps in the middle of a download: nobody was silent then.
 * @returns a function for the end of the download
 */
export function watchSleep(): () => void {
  if (downloads++ === 0) {
    let last = performance.now()
    timer = setInterval(() => {
      const slept = performance.now() - last - TICK
      if (slept > TICK) for (const [origin, time] of heard) heard.set(origin, time + slept)
      last = performance.now()
    }, TICK)
  }
  return () => {
    if (--downloads === 0) clearInterval(timer)
  }
}
