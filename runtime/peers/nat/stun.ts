import { randomBytes } from 'node:crypto'
import { createSocket, type Socket } from 'node:dgram'
import { lookup } from 'node:dns/promises'
import { once } from 'node:events'
import { inTime } from './inTime.ts'
import { Attribute, Kind, MAGIC_COOKIE, Method, readMessage, writeMessage, writeNumber } from './stunMessages.ts'

export interface Endpoint {
  address: string
  port: number
}

interface StunAnswer {
  /** The address from which this machine's request has reached the STUN server, usually that of the router. */
  mapped: Endpoint
  /** Round-trip time to the STUN server, in ms. */
  time: number
  /** Whether the STUN server can also answer from another address. Few can. */
  hasOther?: boolean
}

export interface StunServer extends StunAnswer {
  /** Host and port of the STUN server. */
  server: string
}

const TIMEOUT = 1500
/** Interval for repeating a request to a STUN server, in ms: UDP packets can get lost. */
const REPETITION = 500

/** Flags of a STUN request: from which other address and port the server has to answer. */
export const OTHER_ADDRESS_AND_PORT = 6
export const OTHER_PORT = 2

export async function withSocket<Result>(work: (socket: Socket) => Promise<Result>): Promise<Result> {
  const socket = createSocket('udp4')
  try {
    await once(socket.bind(0), 'listening')
    return await work(socket)
  } finally {
    socket.close()
  }
}

/** Asks all STUN servers from one port of this machine. Returns those that answer, the fastest first. */
export async function askStunServers(servers: string[]): Promise<StunServer[]> {
  const answers = await withSocket((socket) => Promise.all(servers.map(async (server) => ({ server, answer: await askStunServer(socket, server) }))))
  return answers.flatMap(({ server, answer }) => (answer ? [{ server, ...answer }] : [])).sort((one, other) => one.time - other.time)
}

/**
 * Asks a STUN server for this machine's address on the internet.
 * @param server host and port
 * @param change flags for the other address from which the server has to answer
 * @returns undefined if no answer comes in time
 */
export async function askStunServer(socket: Socket, server: string, change = 0): Promise<StunAnswer | undefined> {
  const [host, port = '3478'] = server.split(':')
  // Looking up a host can take up to a minute. The other servers have answered long before.
  const address = await inTime(lookup(host!, 4), TIMEOUT)
  if (!address) return undefined
  const transaction = randomBytes(12)
  const request = writeMessage(Method.binding, transaction, change ? [[Attribute.changeRequest, writeNumber(change)]] : [])
  const start = performance.now()
  return new Promise((resolve) => {
    const send = () => socket.send(request, Number(port), address.address, () => {})
    const finish = (answer?: StunAnswer) => {
      clearInterval(repetition)
      clearTimeout(timer)
      socket.off('message', hear)
      resolve(answer)
    }
    const hear = (message: Buffer) => {
      const { mapped, other } = readAnswer(message, transaction)
      // Some STUN servers wrongly give the address that was asked as their other one.
      const hasOther = other && other.address !== address.address
      if (mapped) finish({ mapped, hasOther, time: Math.round(performance.now() - start) })
    }
    const repetition = setInterval(send, REPETITION)
    const timer = setTimeout(finish, TIMEOUT)
    socket.on('message', hear)
    send()
  })
}

function readAnswer(bytes: Buffer, transaction: Buffer): { mapped?: Endpoint; other?: Endpoint } {
  const message = readMessage(bytes)
  if (message?.type !== (Method.binding | Kind.success) || !message.transaction.equals(transaction)) return {}
  const read = (type: number, mask?: number) => {
    const value = message.attributes.get(type)
    // Only IPv4 addresses: routers do not translate those of IPv6.
    return value && value.length >= 8 && value[1] === 1 ? readEndpoint(value, mask) : undefined
  }
  return { mapped: read(Attribute.maskedAddress, MAGIC_COOKIE) ?? read(Attribute.mappedAddress), other: read(Attribute.otherAddress) }
}

/**
 * Reads an address in a STUN message.
 * @param mask with which the address is encoded, so that routers do not translate it
 */
function readEndpoint(value: Buffer, mask = 0): Endpoint {
  const address = Buffer.alloc(4)
  address.writeUInt32BE((value.readUInt32BE(4) ^ mask) >>> 0)
  return { address: address.join('.'), port: value.readUInt16BE(2) ^ (mask >>> 16) }
}
