/** How long before a download a server may have been heard for there to have been a network, in milliseconds. */
const MEMORY = 60_000
/** So many servers tell whether there is a network. */
const MANY = 4

/** When each server was last heard on this thread, by origin. */
const heard = new Map<string, number>()

export const noteHeard = (origin: string) => void heard.set(origin, performance.now())

/** For how long nothing has come from a server, on any connection, in milliseconds. */
export const getSilence = (origin: string) => performance.now() - (heard.get(origin) ?? -Infinity)

/**
 * The origins of the servers that were heard last. The time in which the machine sleeps in the middle of a download makes
 * no difference.
 * @param since when the download has begun
 */
export const getKnownServers = (since = performance.now()) =>
  [...heard]
    .filter(([, time]) => time > since - MEMORY)
    .sort(([, one], [, other]) => other - one)
    .slice(0, MANY)
    .map(([origin]) => origin)

/** After this, no download waits for the network until a server answers again. */
export const forgetServers = () => heard.clear()
