import { EventEmitter } from 'node:events'
import { MAX_MESSAGE_SIZE, trySend, type PeerChannel } from './PeerLink.ts'

interface LaneEvents {
  /** The launchers of the two players are connected for the first time. */
  open: []
  /** The friend's launcher has opened a channel. */
  channel: [channel: PeerChannel]
  /** The friend's launcher has confirmed `count` more messages with bytes. */
  arrived: [count: number]
  /** The friend's launcher closes the connection. */
  farewell: []
  /** The friend's launcher violates the protocol. */
  breach: [reason: string]
}

const FAREWELL = 'farewell'

/** Types of messages. Each message begins with the channel's number, in four bytes, and its type, in one. */
const Kind = { open: 0, text: 1, bytes: 2, close: 3 } as const
const HEADER_LENGTH = 5
/** Number of bytes that this launcher receives between two confirmations to the friend's. */
const CONFIRMATION_SIZE = 64 * 1024
/** Minimum number of bytes that a received message counts towards the next confirmation. */
const MIN_SIZE = 64
/** Memory that each unconfirmed message needs in addition to its content, in bytes. */
const MESSAGE_COST = 256
/** Maximum size of all messages that the friend's launcher has not confirmed, in bytes. Not even a broken connection reaches it. */
const MAX_KEPT = 16 * 1024 * 1024
/** The WebRTC library delivers up to a thousand messages per turn of the event loop. After fewer than this, none is waiting. */
const FULL_TURN = 900
/**
 * Maximum number of messages that a friend may send without a pause, as each waiting one takes hundreds of bytes. A busy world
 * needs 900 messages a second, and a download of 20 Mbit/s needs 80.
 */
const MAX_WITHOUT_PAUSE = 32_000
/** Maximum size of a channel's label, in bytes. The label contains the path of a requested file, and the longest fits. */
const MAX_LABEL_SIZE = 16 * 1024

/**
 * Carries many channels to a friend in a single one, and continues when a broken connection is replaced by another. Messages that
 * the friend's launcher has not confirmed are kept, and sent again.
 */
export class Lane extends EventEmitter<LaneEvents> {
  /** The channel of the current connection in which all channels of this lane are sent. */
  private carrier?: PeerChannel
  /** Whether the friend's launcher has said, over this connection, how many messages it has received. Only then are others sent. */
  private isReady = false
  private hasBegun = false
  private readonly channels = new Map<number, LaneChannel>()
  private lastNumber = 0
  /** Number of the channel that the friend's launcher opened last. Here, the numbers of its channels are negative. */
  private lastOpened = 0
  private readonly kept: Buffer[] = []
  private keptSize = 0
  private confirmedCount = 0
  private receivedCount = 0
  private unconfirmedSize = 0
  /** Messages received in this turn of the event loop. */
  private turnCount = 0
  private withoutPauseCount = 0

  /** Continues on this channel of a new connection, which may not be open yet. */
  use(carrier: PeerChannel) {
    if (this.isReady) return this.emit('breach', 'it opened a lane twice')
    this.carrier = carrier
    carrier.onMessage((message) => {
      // A farewell also counts if it arrives late, through a previous connection.
      if (message === FAREWELL) return this.emit('farewell')
      if (carrier !== this.carrier) return
      if (this.isFlooded()) return this.emit('breach', 'it sends more messages than can be read')
      if (typeof message === 'string') this.follow(message)
      else this.receive(message instanceof ArrayBuffer ? Buffer.from(message) : message)
    })
    if (carrier.isOpen()) this.confirm()
    else carrier.onOpen(() => carrier === this.carrier && this.confirm())
  }

  /** Called when the connection has broken. All messages are kept until there is another one. */
  pause() {
    this.carrier = undefined
    this.isReady = false
  }

  openChannel(label: string): PeerChannel {
    const channel = new LaneChannel(this, ++this.lastNumber, label)
    this.channels.set(channel.number, channel)
    this.send(channel, Kind.open, Buffer.from(label))
    return channel
  }

  closeChannel(channel: LaneChannel) {
    if (this.channels.delete(channel.number)) this.send(channel, Kind.close)
  }

  send(channel: LaneChannel, kind: number, content: Uint8Array = Buffer.alloc(0)) {
    const message = Buffer.allocUnsafe(HEADER_LENGTH + content.length)
    message.writeInt32BE(channel.number)
    message[4] = kind
    message.set(content, HEADER_LENGTH)
    this.kept.push(message)
    this.keptSize += message.length + MESSAGE_COST
    channel.waiting += message.length
    if (this.isReady) this.pass(message)
    if (this.keptSize > MAX_KEPT) this.emit('breach', 'it confirms nothing')
  }

  /** Tells the friend's launcher that the connection ends, and closes all channels. */
  end() {
    if (this.carrier) trySend(this.carrier, FAREWELL)
    this.pause()
    const channels = [...this.channels.values()]
    this.channels.clear()
    this.kept.length = 0
    for (const channel of channels) channel.end()
  }

  private pass(message: Buffer) {
    try {
      this.carrier!.sendMessageBinary(message)
    } catch {
      // The connection has just broken. Later messages wait for the next one, too, as the friend needs all of them in order.
      this.isReady = false
    }
  }

  private confirm() {
    this.unconfirmedSize = 0
    trySend(this.carrier!, `${this.receivedCount}`)
  }

  private follow(text: string) {
    const count = Number(text) - this.confirmedCount
    if (!(count >= 0 && count <= this.kept.length)) return this.emit('breach', 'it confirms what it cannot have')
    this.confirmedCount += count
    let arrivedCount = 0
    for (const message of this.kept.splice(0, count)) {
      if (message[4] === Kind.bytes) arrivedCount++
      this.keptSize -= message.length + MESSAGE_COST
      const channel = this.channels.get(message.readInt32BE())
      if (channel) channel.waiting -= message.length
    }
    if (this.carrier!.bufferedAmount() > MAX_KEPT) return this.emit('breach', 'it confirms what has yet to be sent')
    if (arrivedCount) this.emit('arrived', arrivedCount)
    if (this.isReady) return
    this.isReady = true
    for (const message of this.kept) if (this.isReady) this.pass(message)
    if (this.hasBegun) return
    this.hasBegun = true
    this.emit('open')
  }

  /** Counts a received message. Returns whether the friend sends more than this process can read. */
  private isFlooded() {
    if (!this.turnCount++) {
      setImmediate(() => {
        if (this.turnCount < FULL_TURN) this.withoutPauseCount = 0
        this.turnCount = 0
      })
    }
    return ++this.withoutPauseCount > MAX_WITHOUT_PAUSE
  }

  private receive(message: Buffer) {
    if (message.length < HEADER_LENGTH || message.length > HEADER_LENGTH + MAX_MESSAGE_SIZE) return this.emit('breach', 'it sent what no launcher sends')
    this.receivedCount++
    this.unconfirmedSize += Math.max(message.length, MIN_SIZE)
    // Both launchers number their channels from 1. Here, the numbers of the friend's channels are negative.
    this.deliver(-message.readInt32BE(), message[4]!, message.subarray(HEADER_LENGTH))
    if (this.carrier && this.unconfirmedSize > CONFIRMATION_SIZE) this.confirm()
  }

  private deliver(number: number, kind: number, content: Buffer) {
    const channel = this.channels.get(number)
    if (kind === Kind.open) {
      if (number >= this.lastOpened) return this.emit('breach', 'it opened a channel twice')
      if (content.length > MAX_LABEL_SIZE) return this.emit('breach', 'it opened a channel for nothing')
      this.lastOpened = number
      const opened = new LaneChannel(this, number, `${content}`)
      this.channels.set(number, opened)
      this.emit('channel', opened)
    } else if (kind === Kind.close) {
      this.channels.delete(number)
      channel?.end()
    } else {
      channel?.emit('message', kind === Kind.text ? `${content}` : content)
    }
  }
}

/** One of the many channels that a `Lane` carries. Open from the start: the lane keeps messages until there is a connection. */
class LaneChannel extends EventEmitter<{ closed: []; message: [message: string | Buffer] }> implements PeerChannel {
  /** Number of bytes sent on this channel that the friend's launcher has not confirmed. */
  waiting = 0
  private isClosed = false

  constructor(
    private readonly lane: Lane,
    readonly number: number,
    private readonly label: string,
  ) {
    super()
  }

  getLabel = () => this.label
  isOpen = () => !this.isClosed
  bufferedAmount = () => this.waiting
  onOpen = (listener: () => void) => queueMicrotask(listener)
  onClosed = (listener: () => void) => void this.on('closed', listener)
  onMessage = (listener: (message: string | Buffer) => void) => void this.on('message', listener)

  sendMessage(text: string) {
    return this.send(Kind.text, Buffer.from(text))
  }

  sendMessageBinary(bytes: Uint8Array) {
    return this.send(Kind.bytes, bytes)
  }

  close() {
    this.isClosed = true
    this.lane.closeChannel(this)
  }

  /** Called when the friend's launcher has closed the channel, or the connection has ended. */
  end() {
    this.isClosed = true
    this.emit('closed')
  }

  private send(kind: number, content: Uint8Array) {
    if (this.isClosed) throw new Error('The channel has closed')
    this.lane.send(this, kind, content)
    return true
  }
}
