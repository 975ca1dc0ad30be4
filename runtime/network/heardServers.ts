/**
 * Maximum time between a server's last data and a download, in ms, for the server to count as known. Known servers tell whether
 * there is a network.
 */
const MEMORY = 60_000
/** Maximum number of known servers that are asked whether there is a network. */
const MAX_SERVERS = 4

/** Time of the last data from each server on this thread, by origin. */
const heard = new Map<string, number>()

export const noteHeard = (origin: string) => void heard.set(origin, performance.now())

/** Time since the last data from a server, on any connection, in ms. */
export const getSilence = (origin: string) => performance.now() - (heard.get(origin) ?? -Infinity)

/**
 * Origins of the servers that were heard last. Sleep of the computer during a download makes no difference.
 * @param since start of the download
 */
export const getKnownServers = (since = performance.now()) =>
  [...heard]
    .filter(([, time]) => time > since - MEMORY)
    .sort(([, one], [, other]) => other - one)
    .slice(0, MAX_SERVERS)
    .map(([origin]) => origin)

/** Forgets all known servers. No download waits for the network then until a server has answered again. */
export const forgetServers = () => heard.clear()
