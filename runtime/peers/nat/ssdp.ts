import { createSocket } from 'node:dgram'
import { on } from 'node:events'
import { BlockList } from 'node:net'
import { networkInterfaces, type NetworkInterfaceInfo } from 'node:os'
import { joinSignals } from '#shared/util/joinSignals'
import { tryParseUrl } from '#shared/util/tryParseUrl'

const GROUP = '239.255.255.250'
const PORT = 1900
const ROUTER = 'urn:schemas-upnp-org:device:InternetGatewayDevice:1'
const QUESTION = ['M-SEARCH * HTTP/1.1', `HOST: ${GROUP}:${PORT}`, 'MAN: "ssdp:discover"', 'MX: 1', `ST: ${ROUTER}`, '', ''].join('\r\n')

/** Timeout for the search for a router, in ms. Devices may take a second to answer. */
const TIMEOUT = 2000
/** Interval for repeating the search for a router, in ms: UDP packets can get lost. */
const REPETITION = 500

interface FoundRouter {
  /** URL of the XML file in which the router describes its services. */
  url: string
  /** Address of this machine in the router's network. */
  ownAddress: string
}

/** Searches the router in all networks of this machine, by the SSDP protocol. Rejects if none answers. */
export async function searchRouter(): Promise<FoundRouter> {
  const networks = Object.values(networkInterfaces()).flatMap((addresses) => addresses ?? [])
  const found = new AbortController()
  const signal = joinSignals(found.signal, AbortSignal.timeout(TIMEOUT))
  try {
    return await Promise.any(networks.filter(({ family, internal }) => family === 'IPv4' && !internal).map((network) => search(network, signal)))
  } finally {
    found.abort()
  }
}

async function search({ address, cidr }: NetworkInterfaceInfo, signal: AbortSignal): Promise<FoundRouter> {
  const neighbours = new BlockList()
  neighbours.addSubnet(address, Number(cidr!.split('/')[1]))
  const socket = createSocket({ type: 'udp4', signal })
  socket.on('error', () => {})
  const send = () => socket.send(QUESTION, PORT, GROUP, () => {})
  socket.bind(0, address, send)
  const repetition = setInterval(send, REPETITION)
  try {
    for await (const [answer, sender] of on(socket, 'message', { signal })) {
      const url = neighbours.check(sender.address) && readLocation(`${answer}`, sender.address)
      if (url) return { url, ownAddress: address }
    }
    throw new Error('No router answers')
  } finally {
    clearInterval(repetition)
  }
}

/** Returns the URL of a router's description. Any device can answer, so the URL has to be on the sender's own address. */
export function readLocation(answer: string, sender: string): string | undefined {
  const getField = (name: string) => new RegExp(`^${name}: *(\\S+)\\s*$`, 'im').exec(answer)?.[1] ?? ''
  const url = tryParseUrl(getField('location'))
  const isRouter = answer.startsWith('HTTP/1.1 200 ') && getField('st') === ROUTER
  return isRouter && url?.protocol === 'http:' && url.hostname === sender ? url.href : undefined
}
