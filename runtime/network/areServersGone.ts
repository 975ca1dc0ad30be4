import { joinSignals } from '#shared/util/joinSignals'
import { GAME_LIBRARIES, MODRINTH_API } from './services.ts'
import { isAway } from './unreachable.ts'

/** In milliseconds. */
const PATIENCE = 10_000
/** So many servers tell enough. */
const MANY = 8

/**
 * Whether it is the servers that are gone and not the network: others answer, and right after that these still do not.
 * @param origins of the servers that could not be reached
 * @param known addresses at other servers that may be asked
 */
export async function areServersGone(send: typeof fetch, origins: string[], known: string[], stop: AbortSignal): Promise<boolean> {
  const ask = async (origin: string) => {
    const { status } = await send(origin, { method: 'HEAD', redirect: 'manual', signal: joinSignals(stop, AbortSignal.timeout(PATIENCE)) })
    if (isAway(status)) throw new Error(`${origin} is away`)
  }
  const doesAnyAnswer = (servers: string[]) =>
    Promise.any(servers.map(ask)).then(
      () => true,
      () => false,
    )
  // A network that wants its guests to sign in answers in the place of everybody who has no certificate to show.
  const secure = [GAME_LIBRARIES, MODRINTH_API, ...known].filter((url) => url.startsWith('https:') && URL.canParse(url))
  const others = [...new Set(secure.map((url) => new URL(url).origin))].filter((origin) => !origins.includes(origin))
  return (await doesAnyAnswer(others.slice(0, MANY))) && !(await doesAnyAnswer(origins)) && !stop.aborted
}
