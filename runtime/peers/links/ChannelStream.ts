import { Duplex } from 'node:stream'
import { AnyError } from '#shared/exceptions/AnyError'
import type { FileFlow } from './FileFlow.ts'
import { MAX_MESSAGE_SIZE, trySend, type PeerChannel } from './PeerLink.ts'

/**
 * What may be under way in all streams of a connection. The library takes in whatever arrives, so only this keeps a slow
 * reader from filling the memory.
 */
const MAX_UNCONFIRMED = 4 * 1024 * 1024
/** What surely fits into one. */
const PACKET_SIZE = 1024
/** How much the reader takes before it says so. */
const CONFIRMATION_SIZE = 128 * 1024
/** Each stream may have this much under way, however many there are. With less, it could wait for a word that never comes. */
const MIN_UNCONFIRMED = 2 * CONFIRMATION_SIZE

/** What may wait for its readers in all streams of a connection. For a friend who keeps to the above, dozens would have to stand still. */
const MAX_KEPT = 32 * 1024 * 1024
/** What a message costs beside its bytes. */
const MESSAGE_COST = 256
/** In bytes. Messages below it are joined while they wait, so many at a time: each of them alone takes hundreds of bytes. */
const SHORT_SIZE = 1024
const JOINED_COUNT = 32

/** What a stream must know of the connection that it belongs to. */
export interface StreamOwner {
  /** How many streams there are. */
  readonly streamCount: number
  /** What all streams keep for their readers, in bytes. */
  readonly keptSize: number
  /** Told of every message: the other side is there. */
  hearOf(): void
}

/** Says that nothing more follows. All other texts tell how many bytes were read. */
const END = 'end'
const NOTHING_READ = '0'

/** A channel as a stream of bytes that is never faster than its reader. */
export class ChannelStream extends Duplex {
  /** Whether this side has sent any bytes. */
  hasGiven = false
  private unconfirmed = 0
  private received = 0
  private confirmed = 0
  private hasEnded = false
  /** What has arrived before its reader asked for it. */
  private waiting: Buffer[] = []
  private waitingSize = 0
  /** How many short messages are at its end that have yet to be joined. */
  private shortCount = 0
  private isAsked = false
  private continueWriting?: () => void
  private begin?: (error?: Error) => void

  constructor(
    private readonly channel: PeerChannel,
    private readonly owner: StreamOwner,
    /** Of a stream that only gives a file. Absent for what cannot wait. */
    private readonly flow?: FileFlow,
  ) {
    // The stream asks for more when its reader has taken all, and not before: so it is known what was read.
    super({ readableHighWaterMark: 1 })
    channel.onMessage((message) => {
      owner.hearOf()
      if (typeof message === 'string') this.follow(message)
      else this.receive(message instanceof ArrayBuffer ? Buffer.from(message) : message)
    })
    channel.onClosed(() => {
      if (this.hasEnded && this.writableFinished) return
      const error = new AnyError('PeerDisconnectedError', 'The other player broke off')
      // A stream that never began has to begin before it can end.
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
    // Hundreds of messages can arrive at once. They are given together, or whoever reads them would keep all other friends waiting.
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
    // After a message of many packets, the library goes on with the same channel for as long as that has more to send, and
    // all others wait. After a short one, it is the next channel's turn.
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

  /** Gives short messages together: a friend could send millions of them. */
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
    // Whoever confirms what they cannot have yet would fill this side's memory.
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
