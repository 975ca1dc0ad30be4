import { randomBytes } from 'node:crypto'
import { createSocket } from 'node:dgram'
import { lookup } from 'node:dns/promises'
import { EventEmitter } from 'node:events'
import type { IceServer } from 'node-datachannel'
import { inTime } from './inTime.ts'
import { Attribute, createKey, isSigned, Kind, Method, readErrorCode, readMessage, writeMessage, writeNumber } from './stunMessages.ts'
import type { Attributes, StunMessage } from './stunMessages.ts'

/** For how long the relay is asked to keep the place, in seconds: longer than two players look for each other. */
export const LIFETIME = 600
/** Files arrive in bursts, while this process has other things to do. */
export const RECEIVE_BUFFER_SIZE = 1024 * 1024

const TIMEOUT = 3000
/** Single packets get lost. */
const REPETITION = 500

const UDP = Buffer.from([17, 0, 0, 0])
/** The relay wants the request signed, or signed anew. */
const CHALLENGES = [401, 438]
const ALREADY_THERE = 437

/** An address at a relay that leads to this machine. Addresses are in the form in which messages have them. */
export class RelayPlace extends EventEmitter<{ data: [message: Buffer] }> {
  /** The relay knows a player by the port that they ask from. */
  private readonly socket = createSocket({ type: 'udp4', recvBufferSize: RECEIVE_BUFFER_SIZE })
  private serverAddress?: string
  private login?: { attributes: Attributes; key: Buffer }
  /** Those who wait for an answer, by its transaction. */
  private readonly askers = new Map<string, (answer: StunMessage) => void>()
  private holding?: Promise<boolean | undefined>
  private isClosed = false
  /** Where friends find this machine, while the relay keeps the place. */
  address?: Buffer

  constructor(private readonly server: IceServer) {
    super()
    // Without a network, the next question is asked all the same.
    this.socket.on('error', () => {})
    this.socket.on('message', (bytes, { address, port }) => {
      if (address === this.serverAddress && port === server.port) this.hear(bytes)
    })
  }

  /**
   * Makes sure of the place, or takes another if the relay has forgotten it.
   * @returns whether there is one; nothing when the relay does not answer
   */
  hold(): Promise<boolean | undefined> {
    return (this.holding ??= this.renew().finally(() => (this.holding = undefined)))
  }

  /** Has the relay let somebody in for the next minutes. Answers like `hold`. */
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
    // A relay has only so many places for each player.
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
    // The answer that named it was lost. Whoever asks next gets a new one.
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
    // A relay cannot sign all of its refusals.
    const isGenuine = !this.login || readErrorCode(message) || isSigned(bytes, this.login.key)
    if (isGenuine) this.askers.get(message.transaction.toString('hex'))?.(message)
  }
}
