/*
 * Runs the handlers of both markets in memory: serveMarkets() registers them in a map by host, and
 * the returned fetch() passes each request to the handler of its host. The caller also gets the
 * catalogue and Modrinth's state, to change them during a test.
 */
import { findMarketAddress } from '#runtime/market/marketAddresses'
import type { World, WorldHandler } from '../World.ts'
import type { ShopProject } from './catalogue.ts'
import { MARKET_KEYS, serveMarkets } from './serveMarkets.ts'

/** Creates a `fetch` for the code of pages that calls both markets directly, without a launcher or network. */
export function fetchFromMarkets(projects: ShopProject[]) {
  const hosts = new Map<string, WorldHandler>()
  // Has only on() and offer(), so code that serves the markets can use nothing else of World here.
  // No content is kept for offered files.
  const world = { on: (host: string, handler: WorldHandler) => hosts.set(host, handler), offer: (url: string) => ({ url, sha1: '', size: 1 }) }
  async function fetch(address: string, { method = 'GET', headers, body }: RequestInit) {
    const { address: url } = findMarketAddress(new URL(address))!
    // The key comes last, so that it replaces one among the given headers.
    const request = { method, url, headers: { ...(headers as object), 'x-api-key': MARKET_KEYS.CURSEFORGE_API_KEY }, body: Buffer.from((body as string) ?? '') }
    const answer = (await hosts.get(url.hostname)!(request))!
    return new Response(answer.body as string, { status: answer.status })
  }
  return { ...serveMarkets(world as unknown as World, projects), fetch }
}
