import NatApi from '@silentbot1/nat-api'
import UpnpClient from '@silentbot1/nat-api/lib/upnp/index.js'
import { Parser } from 'htmlparser2'
import type { NatDeviceInfo } from '#shared/state/PeerState'
import { isHttpUrl } from '#shared/util/isHttpUrl'
import { inTime } from './inTime.ts'
import type { Endpoint } from './stun.ts'

/** Most routers answer at once or never, and not to have one that can be asked is no failure. */
const TIMEOUT = 4000
/** The launcher waits for the end of this. */
const END_TIMEOUT = 2000
const MAX_DESCRIPTION_LENGTH = 64 * 1024

/** The router of the local network, if it can be asked to let friends in. */
export class Router {
  private readonly api = new NatApi({ description: 'Connection to a player', ttl: 3600 })

  private readonly openPorts = new Set<number>()
  private allClosed: Promise<unknown> = Promise.resolve()

  /** Lets the internet reach a UDP port of this machine. Gives where, or nothing when the router does not do it. */
  async open(port: number): Promise<Endpoint | undefined> {
    return inTime(this.map(port), TIMEOUT)
  }

  async close(port: number) {
    if (!this.openPorts.delete(port)) return
    const closed = inTime(this.api.unmap({ publicPort: port, privatePort: port, protocol: 'UDP' }), TIMEOUT)
    this.allClosed = Promise.all([this.allClosed, closed])
    await closed
  }

  /** What the router says of itself. */
  async describe(): Promise<NatDeviceInfo | undefined> {
    const client = new UpnpClient()
    const description = await inTime(fetchDescription(client), TIMEOUT)
    void client.destroy()
    return description
  }

  /** Takes back what was opened. */
  async end() {
    // The library would leave before it has said its last words.
    await inTime(this.allClosed.then(() => this.api.destroy()), END_TIMEOUT)
  }

  private async map(port: number): Promise<Endpoint | undefined> {
    if (!(await this.api.map({ publicPort: port, privatePort: port, protocol: 'UDP' }))) return undefined
    this.openPorts.add(port)
    const address = await this.api.externalIp()
    return address ? { address, port } : undefined
  }
}

async function fetchDescription(client: UpnpClient): Promise<NatDeviceInfo> {
  const { gateway } = await client.findGateway()
  const response = await fetch(gateway.url, { signal: AbortSignal.timeout(TIMEOUT) })
  return readDescription((await response.text()).slice(0, MAX_DESCRIPTION_LENGTH))
}

export function readDescription(xml: string): NatDeviceInfo {
  const texts: Record<string, string> = {}
  let text = ''
  const parser = new Parser(
    {
      onopentag: () => void (text = ''),
      ontext: (piece) => void (text += piece),
      // The router comes first, and then the devices within it.
      onclosetag: (tag) => {
        if (text.trim()) texts[tag] ??= text.trim()
        text = ''
      },
    },
    { xmlMode: true },
  )
  parser.end(xml)
  const getUrl = (tag: string) => (isHttpUrl(texts[tag] ?? '') ? texts[tag]! : '')
  return {
    friendlyName: texts.friendlyName ?? '',
    modelName: texts.modelName ?? '',
    modelURL: getUrl('modelURL'),
    manufacturer: texts.manufacturer ?? '',
    manufacturerURL: getUrl('manufacturerURL'),
  }
}
