import type { Dispatcher } from '../undici.ts'
import { getLastHeard } from '../heardServers.ts'
import { isLost, waitForServer } from './waitForServer.ts'

/** A `fetch` for what is asked between the downloads of an installation: it waits for the network as they do. */
export function createSteadyFetch(send: typeof fetch, dispatcher: Dispatcher): typeof fetch {
  return async (address, options) => {
    try {
      return await send(address, options)
    } catch (error) {
      const url = address instanceof Request ? address.url : String(address)
      const witness = getLastHeard()
      const isBack = witness && isLost((error as Error).cause) && (await waitForServer(url, [witness], dispatcher, options?.signal ?? undefined))
      if (!isBack) throw error
      return send(address, options)
    }
  }
}
