import type { IceServer } from 'node-datachannel'
import { decodePercents } from '#shared/util/decodePercents'
import { tryParseUrl } from '#shared/util/tryParseUrl'

export interface RelayServer {
  /** Host and port of the relay. */
  id: string
  region: string
  server: IceServer
}

/** Reads the setting for relays, such as "turn://name:password@example.com:3478?region=fr", with commas between several. */
export function readRelays(setting: string): RelayServer[] {
  return setting.split(',').flatMap((address) => {
    const url = tryParseUrl(address.trim())
    if (url?.protocol !== 'turn:' || !url.hostname) return []
    const port = Number(url.port || 3478)
    const server: IceServer = {
      hostname: url.hostname,
      port,
      username: decodePercents(url.username),
      password: decodePercents(url.password),
      relayType: 'TurnUdp',
    }
    return [{ id: `${url.hostname}:${port}`, region: url.searchParams.get('region') ?? url.hostname, server }]
  })
}
