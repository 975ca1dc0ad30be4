import { EventEmitter } from 'node:events'
import { MAX_MESSAGE_SIZE, trySend, type PeerChannel } from './PeerLink.ts'

interface LaneEvents {
  /** The two sides are connected for the first time. */
  open: []
  /** The other side has opened a channel. */
  channel: [channel: PeerChannel]
  /** The other side has confirmed `count` more messages with bytes. */
  arrived: [count: number]
  /** The other side closes the connection. */
  farewell: []
  /** The other side violates the protocol. */
  breach: [reason: string]
}

const FAREWELL = 'farewell'

/** Types of messages. Each message begins with the channel's number, in four bytes, and its type, in one. */
const Kind = { open: 0, text: 1, bytes: 2, close: 3 } as const
const HEADER_LENGTH = 5
/** Number of bytes that this side receives between two confirmations. */
const CONFIRMATION_SIZE = 64 * 1024
/** Number of bytes that a message counts at least towards the next confirmation. */
const MIN_SIZE = 64
/** Memory that each kept message needs in addition to its bytes. */
const MESSAGE_COST = 256
/** Maximum size of all kept messages, in bytes. Launchers never reach it, even while the connection is broken. */
const MAX_KEPT = 16 * 1024 * 1024
/** The library delivers up to a thousand messages per turn of the event loop. After fewer than this, none is waiting. */
const FULL_TURN = 900
/**
 * Maximum number of messages in a row while more are always waiting, each of which takes hundreds of bytes. A busy world needs 900
 * messages a second, and a download of 20 Mbit/s needs 80.
 */
const MAX_WITHOUT_PAUSE = 32_000
/** Maximum size of a channel's label, in bytes. The longest path of a file fits. */
const MAX_LABEL_SIZE = 16 * 1024

/**
 * Carries many channels in one, and continues when a broken connection is replaced by another. Messages that the other side has
 * not confirmed are kept, and sent again.
 */
export class Lane extends EventEmitter<LaneEvents> {
  /** The channel of the current connection that carries all others. */
  private carrier?: PeerChannel
  /** Whether the other side has told on this carrier how many messages it has received. */
  private isReady = false
  private hasBegun = false
  private readonly channels = new Map<number, LaneChannel>()
  private lastNumber = 0
  /** Number of the channel that the other side opened last. Its numbers are negative here. */
  private lastOpened = 0
  private readonly kept: Buffer[] = []
  private keptSize = 0
  private confirmedCount = 0
  private receivedCount = 0
  private unconfirmedSize = 0
  /** Messages received in this turn of the event loop. */
  private turnCount = 0
  private withoutPauseCount = 0

  /** Continues on the channel of another connection. */
  use(carrier: PeerChannel) {
    if (this.isReady) return this.emit('breach', 'it opened a lane twice')
    this.carrier = carrier
    carrier.onMessage((message) => {
      // The farewell also counts on a previous carrier: it may arrive after the end of the connection.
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

  /** Tells the other side that the connection ends, and closes all channels. */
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
      // The connection has just broken. Later messages are of no use if this one is missing.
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

  /** Counts a message. True if the other side sends more than this process can read. */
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
    // Both sides number their channels from 1. Here, the numbers of the other side's channels are negative.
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

/** A channel of a lane. Open from the start: the lane keeps messages until there is a connection. */
class LaneChannel extends EventEmitter<{ closed: []; message: [message: string | Buffer] }> implements PeerChannel {
  /** Bytes of this channel that the other side has not confirmed. */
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

  /** Called when the other side has closed the channel, or the connection has ended. */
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
