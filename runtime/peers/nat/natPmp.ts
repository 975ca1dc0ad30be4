import { createSocket } from 'node:dgram'
import { once } from 'node:events'
import { findGateway } from './findGateway.ts'
import { inTime } from './inTime.ts'
import type { Endpoint } from './stun.ts'

const ROUTER_PORT = 5351
const ASK_ADDRESS = 0
const MAP_UDP = 1
/** In the NAT-PMP protocol, the type of an answer is that of its request plus this number. */
const ANSWER = 128

const TIMEOUT = 1000
/** Interval for repeating a request to the router, in ms: UDP packets can get lost. */
const REPETITION = 250

/**
 * Asks the router by the NAT-PMP protocol to forward a UDP port to this machine.
 * @param lifetime in seconds; 0 closes the port
 * @returns the outside address of the port; undefined if the router refuses
 */
export async function mapPortByPmp(port: number, lifetime: number): Promise<Endpoint | undefined> {
  const gateway = await inTime(findGateway(), TIMEOUT)
  if (!gateway) return undefined
  const request = Buffer.alloc(12)
  request[1] = MAP_UDP
  request.writeUInt16BE(port, 4)
  request.writeUInt16BE(lifetime && port, 6)
  request.writeUInt32BE(lifetime, 8)
  const [mapping, place] = await Promise.all([ask(gateway, request, 16), ask(gateway, Buffer.from([0, ASK_ADDRESS]), 12)])
  // The router may have chosen another outside port.
  return mapping && place && { address: place.subarray(8, 12).join('.'), port: mapping.readUInt16BE(10) }
}

async function ask(router: string, request: Buffer, answerLength: number): Promise<Buffer | undefined> {
  const socket = createSocket('udp4')
  // A connected socket gets packets only from the router, and fails at once if the router does not know the protocol.
  socket.connect(ROUTER_PORT, router)
  const send = () => socket.send(request, () => {})
  socket.on('connect', send)
  socket.on('error', () => {})
  const repetition = setInterval(send, REPETITION)
  try {
    const [answer] = ((await inTime(once(socket, 'message'), TIMEOUT)) as [Buffer] | undefined) ?? []
    const isGood = answer && answer.length >= answerLength && answer[1] === request[1]! + ANSWER && answer.readUInt16BE(2) === 0
    return isGood ? answer : undefined
  } finally {
    clearInterval(repetition)
    socket.close()
  }
}
