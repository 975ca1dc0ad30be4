import { joinSignals } from '#shared/util/joinSignals'
import { GAME_LIBRARIES, MODRINTH_API } from './services.ts'
import { isAway } from './unreachable.ts'

/** Timeout for a server's answer, in ms. */
const ANSWER_TIMEOUT = 10_000
/** Maximum number of other servers that are asked, to find out whether there is a network. */
const MAX_SERVERS = 8

/**
 * Whether the servers are down rather than the network: others answer, and right after that these still do not.
 * @param origins the servers that could not be reached
 * @param known URLs on other servers
 */
export async function areServersGone(send: typeof fetch, origins: string[], known: string[], stop: AbortSignal): Promise<boolean> {
  const ask = async (origin: string) => {
    const { status } = await send(origin, { method: 'HEAD', redirect: 'manual', signal: joinSignals(stop, AbortSignal.timeout(ANSWER_TIMEOUT)) })
    if (isAway(status)) throw new Error(`${origin} is away`)
  }
  const doesAnyAnswer = (servers: string[]) =>
    Promise.any(servers.map(ask)).then(
      () => true,
      () => false,
    )
  // A network's sign-in page can answer for any server over HTTP, but has no valid certificate for HTTPS.
  const secure = [GAME_LIBRARIES, MODRINTH_API, ...known].filter((url) => url.startsWith('https:') && URL.canParse(url))
  const others = [...new Set(secure.map((url) => new URL(url).origin))].filter((origin) => !origins.includes(origin))
  return (await doesAnyAnswer(others.slice(0, MAX_SERVERS))) && !(await doesAnyAnswer(origins)) && !stop.aborted
}
