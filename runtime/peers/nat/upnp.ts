import { isIPv4 } from 'node:net'
import { Parser } from 'htmlparser2'
import type { NatDeviceInfo } from '#shared/state/PeerState'
import { isHttpUrl } from '#shared/util/isHttpUrl'
import { tryParseUrl } from '#shared/util/tryParseUrl'
import { searchRouter } from './ssdp.ts'
import type { Endpoint } from './stun.ts'

const TIMEOUT = 2000
/** Maximum length of a router's answer, in characters. */
const MAX_LENGTH = 64 * 1024
/** Matches the types of UPnP services that can forward ports. */
const CONNECTIONS = /^urn:schemas-upnp-org:service:WAN(IP|PPP)Connection:\d$/

interface Connection {
  serviceType: string
  controlURL: string
}

/** Returns name, model and manufacturer of the user's router. Rejects if none answers. */
export async function describeRouter(): Promise<NatDeviceInfo> {
  return (await findRouter()).device
}

/**
 * Asks the router by the UPnP protocol to forward a UDP port to this machine. Rejects if the router refuses.
 * @param lifetime how long the port stays open, in seconds
 */
export async function mapPortByUpnp(port: number, lifetime: number): Promise<Endpoint> {
  const { connection, ownAddress } = await findRouter()
  const mapping = { NewRemoteHost: '', NewExternalPort: port, NewProtocol: 'UDP', NewInternalPort: port, NewInternalClient: ownAddress }
  const description = 'Connection to a player'
  await call(connection, 'AddPortMapping', { ...mapping, NewEnabled: 1, NewPortMappingDescription: description, NewLeaseDuration: lifetime })
  const [, address] = /<NewExternalIPAddress>([\d.]+)</.exec(await call(connection, 'GetExternalIPAddress', {})) ?? []
  if (!address || !isIPv4(address)) throw new Error('The router does not know its own address')
  return { address, port }
}

export async function unmapPortByUpnp(port: number) {
  const { connection } = await findRouter()
  await call(connection, 'DeletePortMapping', { NewRemoteHost: '', NewExternalPort: port, NewProtocol: 'UDP' })
}

/** Searches the router again for each request, because the machine may have moved to another network. */
async function findRouter() {
  const { url, ownAddress } = await searchRouter()
  return { ...readDescription(await ask(url), url), ownAddress }
}

async function ask(url: string, options: RequestInit = {}): Promise<string> {
  const response = await fetch(url, { ...options, redirect: 'error', signal: AbortSignal.timeout(TIMEOUT) })
  if (!response.ok) throw new Error(`The router answers with ${response.status}`)
  const decoder = new TextDecoder()
  let text = ''
  for await (const bytes of response.body ?? []) {
    text += decoder.decode(bytes, { stream: true })
    if (text.length > MAX_LENGTH) throw new Error('The router does not stop talking')
  }
  return text
}

async function call(connection: Connection | undefined, action: string, parameters: Record<string, string | number>): Promise<string> {
  if (!connection) throw new Error('The router opens no ports')
  const { serviceType, controlURL } = connection
  const values = Object.entries(parameters).map(([name, value]) => `<${name}>${value}</${name}>`)
  return ask(controlURL, {
    method: 'POST',
    headers: { 'content-type': 'text/xml; charset="utf-8"', soapaction: `"${serviceType}#${action}"` },
    body: `<?xml version="1.0"?><s:Envelope xmlns:s="http://schemas.xmlsoap.org/soap/envelope/" s:encodingStyle="http://schemas.xmlsoap.org/soap/encoding/"><s:Body><u:${action} xmlns:u="${serviceType}">${values.join('')}</u:${action}></s:Body></s:Envelope>`,
  })
}

/**
 * Reads the XML file in which a router describes itself.
 * @param url of the file. URLs for requests are only accepted on the same host
 */
export function readDescription(xml: string, url: string): { device: NatDeviceInfo; connection?: Connection } {
  const texts: Record<string, string> = {}
  let service: Record<string, string> = {}
  let connection: Connection | undefined
  let text = ''
  const parser = new Parser(
    {
      onopentag: (tag) => {
        text = ''
        if (tag === 'service') service = {}
      },
      ontext: (piece) => void (text += piece),
      // The router itself comes before the devices within it, so its texts count.
      onclosetag: (tag) => {
        if (text.trim()) {
          service[tag] = text.trim()
          texts[tag] ??= service[tag]
        }
        text = ''
        if (tag === 'service' && CONNECTIONS.test(service.serviceType ?? '')) connection ??= service as unknown as Connection
      },
    },
    { xmlMode: true },
  )
  parser.end(xml)
  const control = tryParseUrl(connection?.controlURL ?? '', url)
  const getUrl = (tag: string) => (isHttpUrl(texts[tag] ?? '') ? texts[tag]! : '')
  return {
    device: {
      friendlyName: texts.friendlyName ?? '',
      modelName: texts.modelName ?? '',
      modelURL: getUrl('modelURL'),
      manufacturer: texts.manufacturer ?? '',
      manufacturerURL: getUrl('manufacturerURL'),
    },
    connection: connection && control?.hostname === new URL(url).hostname ? { ...connection, controlURL: control.href } : undefined,
  }
}
