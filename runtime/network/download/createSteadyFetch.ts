import type { Dispatcher } from '../undici.ts'
import { isLost, waitForNetwork } from './waitForNetwork.ts'

/** A `fetch` for the requests between the downloads of an installation. Like the downloads, it waits while the network is away. */
export function createSteadyFetch(send: typeof fetch, dispatcher: Dispatcher): typeof fetch {
  return async (address, options) => {
    const begin = performance.now()
    try {
      return await send(address, options)
    } catch (error) {
      const url = address instanceof Request ? address.url : String(address)
      const abortSignal = options?.signal ?? undefined
      const wasAway = isLost((error as Error).cause) && (await waitForNetwork({ url, dispatcher, abortSignal }, begin))
      if (!wasAway) throw error
      return send(address, options)
    }
  }
}
