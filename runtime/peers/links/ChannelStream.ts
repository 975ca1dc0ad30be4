import { Duplex } from 'node:stream'
import { AnyError } from '#shared/exceptions/AnyError'
import type { FileFlow } from './FileFlow.ts'
import { MAX_MESSAGE_SIZE, trySend, type PeerChannel } from './PeerLink.ts'

/**
 * Maximum number of bytes that a friend's launcher has not confirmed, in all streams of a connection. The WebRTC library buffers
 * everything that arrives, so only this limit keeps a slow reader from filling the memory.
 */
const MAX_UNCONFIRMED = 4 * 1024 * 1024
/** Size of data that surely fits into one network packet, in bytes. */
const PACKET_SIZE = 1024
/** Number of bytes that are read from a stream between two confirmations to the sender. */
const CONFIRMATION_SIZE = 128 * 1024
/** Number of unconfirmed bytes that each stream may always have. With less, it could wait for a confirmation that never comes. */
const MIN_UNCONFIRMED = 2 * CONFIRMATION_SIZE

/** Maximum number of received bytes that wait for readers, in all streams of a connection. Only dozens of unread streams reach it. */
const MAX_KEPT = 32 * 1024 * 1024
/** Memory that each received message needs in addition to its content, in bytes. */
const MESSAGE_COST = 256
/** Received messages with fewer bytes are joined, `JOINED_COUNT` at a time: each buffer alone needs hundreds of bytes. */
const SHORT_SIZE = 1024
const JOINED_COUNT = 32

/** What a stream needs to know about its connection to a friend. */
export interface StreamOwner {
  readonly streamCount: number
  /** Number of received bytes that wait for their readers, in all streams of the connection. */
  readonly keptSize: number
  /** Called for every message, as a sign that the friend's launcher is still there. */
  hearOf(): void
}

/** The text message that ends a stream. All others are confirmations: the number of bytes read. */
const END = 'end'
const NOTHING_READ = '0'

/** Sends and receives bytes on a channel of a connection. The sender waits if the reader is slower. */
export class ChannelStream extends Duplex {
  /** Whether this launcher has sent any bytes on the stream. */
  hasGiven = false
  private unconfirmed = 0
  private received = 0
  private confirmed = 0
  private hasEnded = false
  /** Data that has arrived before the reader of this stream asked for it. */
  private waiting: Buffer[] = []
  private waitingSize = 0
  /** Number of short messages at the end of `waiting` that are not joined yet. */
  private shortCount = 0
  private isAsked = false
  private continueWriting?: () => void
  private begin?: (error?: Error) => void

  constructor(
    private readonly channel: PeerChannel,
    private readonly owner: StreamOwner,
    /** Limits the speed of a stream that only sends a file. Absent for all others: the data of games must not wait. */
    private readonly flow?: FileFlow,
  ) {
    // With this size, the stream asks for more data only after its reader has taken everything, and so tells how much was read.
    super({ readableHighWaterMark: 1 })
    channel.onMessage((message) => {
      owner.hearOf()
      if (typeof message === 'string') this.follow(message)
      else this.receive(message instanceof ArrayBuffer ? Buffer.from(message) : message)
    })
    channel.onClosed(() => {
      if (this.hasEnded && this.writableFinished) return
      const error = new AnyError('PeerDisconnectedError', 'The other player broke off')
      // Node destroys a stream only after its construction has finished.
      this.begin?.(error)
      this.destroy(error)
    })
  }

  override _construct(callback: (error?: Error) => void) {
    if (this.channel.isOpen()) return callback()
    this.begin = (error) => {
      this.begin = undefined
      callback(error)
    }
    this.channel.onOpen(() => this.begin?.())
  }

  override async _write(bytes: Buffer, _encoding: string, callback: (error?: Error | null) => void) {
    try {
      for (let start = 0; start < bytes.length; start += MAX_MESSAGE_SIZE) {
        const message = bytes.subarray(start, start + MAX_MESSAGE_SIZE)
        if (this.flow) await this.flow.send(message.length, () => this.sendBytes(message))
        else this.sendBytes(message)
      }
    } catch (error) {
      return callback(error as Error)
    }
    this.unconfirmed += bytes.length
    if (this.mayGoOn) callback()
    else this.continueWriting = callback
  }

  override _final(callback: () => void) {
    trySend(this.channel, END)
    callback()
  }

  override _read() {
    this.confirm()
    // Hundreds of messages can arrive at once. Delivered one by one, they would block all other connections.
    setImmediate(() => {
      this.isAsked = true
      this.deliver()
    })
  }

  override _destroy(error: Error | null, callback: (error?: Error | null) => void) {
    this.waiting = []
    this.waitingSize = 0
    this.channel.close()
    callback(error)
  }

  private sendBytes(message: Buffer) {
    this.channel.sendMessageBinary(message)
    this.hasGiven = true
    // After a message of several packets, the WebRTC library stays with the same channel for as long as it has more to send. A
    // short message gives the next channel its turn.
    if (message.length > PACKET_SIZE) this.channel.sendMessage(NOTHING_READ)
  }

  get keptSize() {
    return this.readableLength + this.waitingSize + this.waiting.length * MESSAGE_COST
  }

  private get mayGoOn() {
    return this.unconfirmed < Math.max(MIN_UNCONFIRMED, MAX_UNCONFIRMED / this.owner.streamCount)
  }

  private receive(bytes: Buffer) {
    if (this.destroyed) return
    this.received += bytes.length
    if (this.flow || this.hasEnded || this.received - this.confirmed > 2 * MAX_UNCONFIRMED) {
      return this.destroy(createProtocolError())
    }
    this.keep(bytes)
    this.waitingSize += bytes.length
    this.deliver()
    if (this.waiting.length && this.owner.keptSize > MAX_KEPT) this.destroy(createProtocolError())
  }

  private keep(bytes: Buffer) {
    const isShort = bytes.length < SHORT_SIZE
    if (this.shortCount === JOINED_COUNT || (this.shortCount > 1 && !isShort)) {
      this.waiting.push(Buffer.concat(this.waiting.splice(-this.shortCount)))
      this.shortCount = 0
    }
    this.waiting.push(bytes)
    this.shortCount = isShort ? this.shortCount + 1 : 0
  }

  /** Passes received data to the reader. Joins short messages: a friend could send millions of them. */
  private deliver() {
    if (!this.isAsked || !this.waiting.length) return
    this.isAsked = false
    let count = 0
    let size = 0
    while (count < this.waiting.length && size < CONFIRMATION_SIZE) size += this.waiting[count++]!.length
    const messages = this.waiting.splice(0, count)
    this.shortCount = Math.min(this.shortCount, this.waiting.length)
    this.waitingSize -= size
    this.push(count === 1 ? messages[0] : Buffer.concat(messages))
    this.endWhenRead()
  }

  private endWhenRead() {
    if (this.hasEnded && !this.waiting.length) this.push(null)
  }

  private follow(message: string) {
    if (message === END) {
      if (this.hasEnded) return
      this.hasEnded = true
      this.endWhenRead()
      return
    }
    this.unconfirmed -= Number(message) || 0
    // By false confirmations, a friend's launcher could fill this one's memory.
    if (this.channel.bufferedAmount() > this.unconfirmed + MAX_UNCONFIRMED) return this.destroy(createProtocolError())
    const { continueWriting } = this
    if (!continueWriting || !this.mayGoOn) return
    this.continueWriting = undefined
    continueWriting()
  }

  private confirm() {
    const read = this.received - this.waitingSize - this.confirmed
    if (read < CONFIRMATION_SIZE) return
    this.confirmed += read
    trySend(this.channel, `${read}`)
  }
}

const createProtocolError = () => new AnyError('PeerProtocolError', 'The other player does not keep to what launchers have agreed on')
