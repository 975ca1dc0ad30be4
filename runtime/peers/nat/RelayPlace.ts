import { randomBytes } from 'node:crypto'
import { createSocket } from 'node:dgram'
import { lookup } from 'node:dns/promises'
import { EventEmitter } from 'node:events'
import type { IceServer } from 'node-datachannel'
import { inTime } from './inTime.ts'
import { Attribute, createKey, isSigned, Kind, Method, readErrorCode, readMessage, writeMessage, writeNumber } from './stunMessages.ts'
import type { Attributes, StunMessage } from './stunMessages.ts'

/** How long the relay keeps this machine's address without a renewal, in seconds. Players do not try to connect for longer. */
export const LIFETIME = 600
/** Size of a socket's buffer for relayed data, in bytes. Files arrive in bursts, while this process may be busy. */
export const RECEIVE_BUFFER_SIZE = 1024 * 1024

const TIMEOUT = 3000
/** Interval for repeating a request to the relay, in ms: UDP packets can get lost. */
const REPETITION = 500

const UDP = Buffer.from([17, 0, 0, 0])
/** Error codes by which the relay asks for a signed request, or for another signature. */
const CHALLENGES = [401, 438]
const ALREADY_THERE = 437

/** An address at a relay (TURN) by which friends reach this machine. Addresses are stored as they are encoded in messages. */
export class RelayPlace extends EventEmitter<{ data: [message: Buffer] }> {
  /** The socket for all messages to the relay, which recognises a player by the port. */
  private readonly socket = createSocket({ type: 'udp4', recvBufferSize: RECEIVE_BUFFER_SIZE })
  private serverAddress?: string
  private login?: { attributes: Attributes; key: Buffer }
  /** Callbacks for the relay's answers to pending requests, by the id of the request. */
  private readonly askers = new Map<string, (answer: StunMessage) => void>()
  private holding?: Promise<boolean | undefined>
  private isClosed = false
  /** The address at the relay by which friends reach this machine; undefined if there is none. */
  address?: Buffer

  constructor(private readonly server: IceServer) {
    super()
    // Without a network, sending fails. Requests are repeated anyway.
    this.socket.on('error', () => {})
    this.socket.on('message', (bytes, { address, port }) => {
      if (address === this.serverAddress && port === server.port) this.hear(bytes)
    })
  }

  /**
   * Renews this machine's address at the relay, or asks for another one if the relay has forgotten it.
   * @returns whether there is an address; undefined if the relay does not answer
   */
  hold(): Promise<boolean | undefined> {
    return (this.holding ??= this.renew().finally(() => (this.holding = undefined)))
  }

  /** Allows a friend's address to use the relay for some minutes. Returns whether it agrees; undefined if it does not answer. */
  async permit(peer: Buffer): Promise<boolean | undefined> {
    const answer = await this.ask(Method.permit, [[Attribute.peerAddress, peer]])
    return answer && !readErrorCode(answer)
  }

  send(peer: Buffer, data: Buffer) {
    this.post(
      writeMessage(Method.send | Kind.indication, randomBytes(12), [
        [Attribute.peerAddress, peer],
        [Attribute.data, data],
      ]),
    )
  }

  close() {
    if (this.isClosed) return
    // The address is given back, because relays limit their number for each player.
    if (this.address) void this.release()
    this.isClosed = true
    setImmediate(() => this.socket.close())
  }

  private async renew(): Promise<boolean | undefined> {
    this.serverAddress ??= (await inTime(lookup(this.server.hostname, 4), TIMEOUT))?.address
    const lifetime: Attributes = [[Attribute.lifetime, writeNumber(LIFETIME)]]
    if (this.address) {
      const answer = await this.ask(Method.refresh, lifetime)
      if (!answer || !readErrorCode(answer)) return answer && true
      this.address = undefined
    }
    const answer = await this.ask(Method.allocate, [[Attribute.transport, UDP], ...lifetime])
    if (!answer) return undefined
    // The relay has an address for this port, but its answer was lost. The next call gets a new one.
    if (readErrorCode(answer) === ALREADY_THERE) return void (await this.release())
    this.address = answer.attributes.get(Attribute.relayedAddress)
    return !!this.address
  }

  private release() {
    return this.ask(Method.refresh, [[Attribute.lifetime, writeNumber(0)]])
  }

  private async ask(method: number, attributes: Attributes): Promise<StunMessage | undefined> {
    const answer = await this.exchange(method, attributes)
    if (!answer || !CHALLENGES.includes(readErrorCode(answer))) return answer
    const [realm, nonce] = [Attribute.realm, Attribute.nonce].map((type) => answer.attributes.get(type))
    if (!realm || !nonce) return answer
    const { username = '', password = '' } = this.server
    this.login = {
      attributes: [
        [Attribute.username, Buffer.from(username)],
        [Attribute.realm, realm],
        [Attribute.nonce, nonce],
      ],
      key: createKey(username, `${realm}`, password),
    }
    return this.exchange(method, attributes)
  }

  private async exchange(method: number, attributes: Attributes): Promise<StunMessage | undefined> {
    const transaction = randomBytes(12)
    const id = transaction.toString('hex')
    const request = writeMessage(method, transaction, [...attributes, ...(this.login?.attributes ?? [])], this.login?.key)
    const repetition = setInterval(() => this.post(request), REPETITION).unref()
    this.post(request)
    const answer = await inTime(new Promise<StunMessage>((resolve) => this.askers.set(id, resolve)), TIMEOUT)
    clearInterval(repetition)
    this.askers.delete(id)
    return answer
  }

  private post(bytes: Buffer) {
    if (this.serverAddress && !this.isClosed) this.socket.send(bytes, this.server.port, this.serverAddress)
  }

  private hear(bytes: Buffer) {
    const message = readMessage(bytes)
    if (!message) return
    if (message.type === (Method.data | Kind.indication)) return void this.emit('data', bytes)
    // Relays cannot sign all of their errors, so these are accepted without a signature.
    const isGenuine = !this.login || readErrorCode(message) || isSigned(bytes, this.login.key)
    if (isGenuine) this.askers.get(message.transaction.toString('hex'))?.(message)
  }
}
