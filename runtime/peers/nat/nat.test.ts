import { createSocket, type Socket } from 'node:dgram'
import { once } from 'node:events'
import { afterEach, expect, test } from 'vitest'
import { findNatType } from './findNatType.ts'
import { readRelays } from './relays.ts'
import { readLocation } from './ssdp.ts'
import { askStunServers } from './stun.ts'
import { readDescription } from './upnp.ts'

const sockets: Socket[] = []
afterEach(() => sockets.splice(0).forEach((socket) => socket.close()))

interface Seen {
  address: string
  port: number
  /** The other addresses from which this stand-in for a STUN server can answer, as the numbers in requests for them. */
  changes?: number[]
}

async function startStunServer({ address, port, changes }: Seen): Promise<string> {
  const socket = createSocket('udp4')
  sockets.push(socket)
  socket.on('message', (request, sender) => {
    const change = request.length > 20 ? request.readUInt32BE(24) : 0
    if (change && !changes?.includes(change)) return
    const endpoint = (type: number, mask: number) => {
      const attribute = Buffer.alloc(12)
      attribute.writeUInt16BE(type, 0)
      attribute.writeUInt16BE(8, 2)
      attribute[5] = 1
      attribute.writeUInt16BE(port ^ (mask >>> 16), 6)
      attribute.writeUInt32BE((Buffer.from(address.split('.').map(Number)).readUInt32BE() ^ mask) >>> 0, 8)
      return attribute
    }
    const attributes = Buffer.concat([endpoint(0x0020, 0x2112a442), ...(changes ? [endpoint(0x802c, 0)] : [])])
    const head = Buffer.from(request.subarray(0, 20))
    head.writeUInt16BE(0x0101, 0)
    head.writeUInt16BE(attributes.length, 2)
    socket.send(Buffer.concat([head, attributes]), sender.port, sender.address)
  })
  await once(socket.bind(0, '127.0.0.1'), 'listening')
  return `127.0.0.1:${socket.address().port}`
}

const OUTSIDE = '203.0.113.7'

test.each<[string, Seen[]]>([
  ['Blocked', []],
  ['Open Internet', [{ address: '127.0.0.1', port: 5 }]],
  [
    'Symmetric NAT',
    [
      { address: OUTSIDE, port: 5 },
      { address: OUTSIDE, port: 6 },
    ],
  ],
  [
    'Restrict Port NAT',
    [
      { address: OUTSIDE, port: 5 },
      { address: OUTSIDE, port: 5 },
    ],
  ],
  ['Restrict NAT', [{ address: OUTSIDE, port: 5, changes: [2] }]],
  ['Full Cone', [{ address: OUTSIDE, port: 5, changes: [2, 6] }]],
])('the router is known by what servers see: %s', async (type, seen) => {
  const servers = await Promise.all(seen.map(startStunServer))
  const dead = '127.0.0.1:9'
  const answers = await askStunServers([dead, ...servers])
  expect(answers.map(({ server }) => server).sort()).toEqual(servers.sort())
  expect(await findNatType(answers)).toBe(type)
})

test.each([
  ['http://192.168.1.1:5000/root.xml', 'http://192.168.1.1:5000/root.xml'],
  ['http://192.168.1.2/root.xml', undefined],
  ['http://127.0.0.1:631/', undefined],
  ['http://192.168.1.1@printer.example/', undefined],
  ['file:///etc/passwd', undefined],
  ['nonsense', undefined],
])('whoever answers as a router can only name an address of their own: %s', (location, url) => {
  const answer = (status: string, type: string) => `HTTP/1.1 ${status}\r\nCACHE-CONTROL: max-age=120\r\nST: ${type}\r\nLocation: ${location}\r\n\r\n`
  const router = 'urn:schemas-upnp-org:device:InternetGatewayDevice:1'
  const answers = [answer('200 OK', router), answer('200 OK', 'upnp:rootdevice'), answer('500 No', router)]
  expect(answers.map((text) => readLocation(text, '192.168.1.1'))).toEqual([url, undefined, undefined])
})

test('a router says what it is, but leads nowhere but to the web', () => {
  const xml = `<?xml version="1.0"?><root><device><friendlyName>Box &amp; more</friendlyName><manufacturer>Maker</manufacturer>
    <manufacturerURL>javascript:alert(1)</manufacturerURL><modelName>B1</modelName><modelURL>http://maker.example/</modelURL>
    <serviceList><service><serviceType>urn:schemas-upnp-org:service:Layer3Forwarding:1</serviceType><controlURL>/no</controlURL></service></serviceList>
    <deviceList><device><friendlyName>inner</friendlyName><serviceList><service><controlURL>/yes</controlURL>
    <serviceType>urn:schemas-upnp-org:service:WANIPConnection:2</serviceType></service></serviceList></device></deviceList></device></root>`
  const url = 'http://192.168.1.1:5000/root.xml'
  const { device, connection } = readDescription(xml, url)
  expect(device).toEqual({
    friendlyName: 'Box & more',
    modelName: 'B1',
    modelURL: 'http://maker.example/',
    manufacturer: 'Maker',
    manufacturerURL: '',
  })
  expect(connection?.controlURL).toBe('http://192.168.1.1:5000/yes')
  expect(readDescription(xml.replace('/yes', 'http://192.168.1.2/yes'), url).connection).toBeUndefined()
})

test('relays are read from the setting of the build', () => {
  expect(readRelays('turn://me:p%40ss@relay.example:99?region=fr, nonsense,turn://other.example')).toEqual([
    { id: 'relay.example:99', region: 'fr', server: { hostname: 'relay.example', port: 99, username: 'me', password: 'p@ss', relayType: 'TurnUdp' } },
    { id: 'other.example:3478', region: 'other.example', server: { hostname: 'other.example', port: 3478, username: '', password: '', relayType: 'TurnUdp' } },
  ])
  expect(readRelays('')).toEqual([])
})
