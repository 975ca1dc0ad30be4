import { randomBytes } from 'node:crypto'
import { createSocket } from 'node:dgram'
import { once } from 'node:events'
import type { IceServer } from 'node-datachannel'
import { LIFETIME, RECEIVE_BUFFER_SIZE, RelayPlace } from './RelayPlace.ts'
import { Attribute, createKey, isSigned, Kind, Method, readMessage, writeErrorCode, writeMessage, writeNumber } from './stunMessages.ts'
import type { Attributes, StunMessage } from './stunMessages.ts'

const OWN_ADDRESS = '127.0.0.1'
/** User name and realm with which the WebRTC library signs in at the local relay. */
const NAME = 'launcher'
/** Interval for renewing the address at the real relay, in ms. Routers close a port after half a minute without data. */
const RENEWAL_INTERVAL = 20_000

const UNSIGNED = 401
const REFUSED = 403

/**
 * A relay (TURN) on this machine, between the WebRTC library and the real one. For each attempt to connect, the library asks for a
 * new address, which the real relay refuses to the same port. The friend only knows the address in the token, so this class keeps
 * it for all attempts.
 */
export class LocalRelay {
  private readonly socket = createSocket({ type: 'udp4', recvBufferSize: RECEIVE_BUFFER_SIZE })
  private readonly password = randomBytes(16).toString('hex')
  private readonly key = createKey(NAME, NAME, this.password)
  private readonly place: RelayPlace
  /** Friends' addresses by the library's channel numbers. The real relay gets no numbers: it would keep those of earlier attempts. */
  private readonly channels = new Map<number, Buffer>()
  private readonly timer = setInterval(() => this.renew(), RENEWAL_INTERVAL).unref()
  private isClosed = false

  private constructor(
    server: IceServer,
    private readonly linkPort: number,
  ) {
    this.place = new RelayPlace(server).on('data', (message) => this.tell(message))
    // Between two attempts to connect, the WebRTC library does not listen, and sending to it fails.
    this.socket.on('error', () => {})
    this.socket.on('message', (bytes, { port }) => port === linkPort && this.hear(bytes))
  }

  /** @param linkPort UDP port of the connection that uses this relay */
  static async start(server: IceServer, linkPort: number): Promise<LocalRelay> {
    const relay = new LocalRelay(server, linkPort)
    await once(relay.socket.bind(0, OWN_ADDRESS), 'listening')
    return relay
  }

  get server(): IceServer {
    return { hostname: OWN_ADDRESS, port: this.socket.address().port, username: NAME, password: this.password, relayType: 'TurnUdp' }
  }

  close() {
    this.isClosed = true
    clearInterval(this.timer)
    this.socket.close()
    this.place.close()
  }

  private renew() {
    if (!this.place.address) return
    void this.place.hold()
    for (const peer of this.channels.values()) void this.place.permit(peer)
  }

  private hear(bytes: Buffer) {
    if (bytes.length < 4) return
    // Data on a channel begins with the channel's number and the data's length.
    const channelPeer = this.channels.get(bytes.readUInt16BE(0))
    if (channelPeer) return this.place.send(channelPeer, bytes.subarray(4, 4 + bytes.readUInt16BE(2)))
    const message = readMessage(bytes)
    if (!message) return
    const { type, transaction, attributes } = message
    if (type === (Method.send | Kind.indication)) {
      const [peer, data] = [attributes.get(Attribute.peerAddress), attributes.get(Attribute.data)]
      if (peer && data) this.place.send(peer, data)
    } else if (isSigned(bytes, this.key)) {
      void this.answer(message)
    } else {
      const name = Buffer.from(NAME)
      const challenge: Attributes = [
        [Attribute.errorCode, writeErrorCode(UNSIGNED)],
        [Attribute.realm, name],
        [Attribute.nonce, name],
      ]
      this.tell(writeMessage(type | Kind.error, transaction, challenge))
    }
  }

  /** Answers a request of the WebRTC library, unless the real relay does not answer: the library then asks again. */
  private async answer({ type, transaction, attributes }: StunMessage) {
    const { place } = this
    const peer = attributes.get(Attribute.peerAddress)
    if (type === Method.allocate) this.channels.clear()
    if (type === Method.bindChannel && peer) this.channels.set(attributes.get(Attribute.channelNumber)!.readUInt16BE(0), peer)
    const isGranted = await (peer ? place.permit(peer) : place.hold())
    if (isGranted === undefined) return
    if (!isGranted) return this.tell(writeMessage(type | Kind.error, transaction, [[Attribute.errorCode, writeErrorCode(REFUSED)]], this.key))
    const facts: Attributes = peer
      ? []
      : [
          [Attribute.relayedAddress, place.address!],
          [Attribute.lifetime, writeNumber(LIFETIME)],
        ]
    this.tell(writeMessage(type | Kind.success, transaction, facts, this.key))
  }

  private tell(bytes: Buffer) {
    if (!this.isClosed) this.socket.send(bytes, this.linkPort, OWN_ADDRESS)
  }
}
