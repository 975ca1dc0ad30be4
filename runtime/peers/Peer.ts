import { EventEmitter } from 'node:events'
import { setTimeout } from 'node:timers/promises'
import { ChannelStream, type StreamOwner } from './links/ChannelStream.ts'
import { FileFlow } from './links/FileFlow.ts'
import { CONTROL_CHANNEL, trySend, type PeerChannel, type PeerLink } from './links/PeerLink.ts'
import { readPeerMessage, readStreamRequest, type PeerMessage, type StreamRequest } from './messages.ts'

interface PeerEvents {
  /** The channel for messages between the two launchers is open. */
  open: []
  message: [message: PeerMessage]
  /** The friend's launcher asks for a file, a manifest or a port. The stream is for the answer. */
  request: [request: StreamRequest, stream: ChannelStream]
  /** Round-trip time to the friend's launcher, in ms. */
  ping: [time: number]
  /** The connection has to be closed: the friend's launcher violates the protocol, or this one has made an error. */
  useless: [reason: string]
}

const PING_INTERVAL = 3000
const MAX_SILENCE = 8000
/** Timeout for the answer to a ping, in ms, when the connection may be broken. */
const ANSWER_TIME = 2500
/** Maximum number of messages from a friend's launcher between two pings, against floods. Launchers stay far below. */
const MAX_MESSAGES = 500
/** How much a ping counts towards `MAX_MESSAGES`. Older launchers send hundreds of pings a second while they send files. */
const PING_COST = 0.1
/** Maximum number of streams that a friend's launcher may have open at a time. */
const MAX_STREAMS = 256
/**
 * Maximum number of open streams to a friend for programs on this machine. The friend's launcher accepts `MAX_STREAMS`: the others
 * are for files, and for closed streams that it still counts.
 */
const MAX_OWN_STREAMS = MAX_STREAMS / 2
/** Maximum number of refused requests of a friend between two pings. Some are normal, such as one just when sharing ends. */
const MAX_REFUSALS = 100
/** Maximum number of streams that a friend closes without getting data between two pings. A cancelled download closes dozens. */
const MAX_LEFT = 1000

/** The launcher at the other end of a connection. */
export class Peer extends EventEmitter<PeerEvents> implements StreamOwner {
  private control?: PeerChannel
  private hadControl = false
  /** Open streams to the friend. The reference keeps them from being garbage-collected. */
  private readonly streams = new Set<ChannelStream>()
  private acceptedCount = 0
  private readonly fileFlow = new FileFlow()
  private timer?: NodeJS.Timeout
  private lastMessage = 0
  /** Whether the connection is broken, and the two launchers try to restore it. */
  private isAway = false
  private messageCount = 0
  private refusalCount = 0
  private leftCount = 0

  constructor(private readonly link: PeerLink) {
    super()
    link.on('channel', (channel) => {
      if (channel.getLabel() === CONTROL_CHANNEL) this.useForControl(channel)
      else this.accept(channel)
    })
    link.on('connectionState', (state) => {
      this.isAway = state === 'disconnected'
      this.hearOf()
    })
    link.on('filesArrived', (count) => this.fileFlow.hearOfArrival(count))
    link.on('breach', (reason) => this.emit('useless', reason))
    link.on('mistake', (error) => this.emit('useless', `this launcher made a mistake: ${error.stack}`))
  }

  get isOpen() {
    return !!this.control?.isOpen()
  }

  /** Whether messages reach the friend. They do not while a broken connection is being restored. */
  get isReachable() {
    return this.isOpen && !this.isAway
  }

  get streamCount() {
    return this.streams.size
  }

  get keptSize() {
    let size = 0
    for (const stream of this.streams) size += stream.keptSize
    return size
  }

  /** Whether a program on this machine may open one more stream to the friend. */
  get hasRoom() {
    return this.isOpen && this.streams.size - this.acceptedCount < MAX_OWN_STREAMS
  }

  hearOf() {
    this.lastMessage = performance.now()
  }

  /** Sends a ping, and returns whether the friend's launcher has answered in time. */
  async answers(): Promise<boolean> {
    if (!this.isReachable) return false
    const askedAt = performance.now()
    this.send({ type: 'ping', time: askedAt })
    await setTimeout(ANSWER_TIME)
    return this.isReachable && this.lastMessage > askedAt
  }

  send(message: PeerMessage) {
    // Worlds are announced again and again. All these messages would arrive at once when the connection is restored.
    if (this.isAway && message.type === 'game') return
    if (this.control) trySend(this.control, JSON.stringify(message))
  }

  openStream(request: StreamRequest): ChannelStream {
    return this.hold(new ChannelStream(this.link.openChannel(JSON.stringify(request), request.type !== 'port'), this))
  }

  /** Refuses a friend's request, such as for a file that was never shared. Too many such requests end the connection. */
  refuse(stream: ChannelStream) {
    stream.destroy()
    if (++this.refusalCount > MAX_REFUSALS) this.emit('useless', 'it asks for what is not shared')
  }

  close() {
    clearInterval(this.timer)
    for (const stream of this.streams) stream.destroy()
    this.control = undefined
    this.link.close()
    this.fileFlow.end()
  }

  private useForControl(channel: PeerChannel) {
    if (this.hadControl) return void this.emit('useless', 'it opened a second control channel')
    this.hadControl = true
    this.control = channel
    channel.onMessage((message) => this.receive(message))
    if (channel.isOpen()) this.begin()
    else channel.onOpen(() => this.begin())
  }

  private begin() {
    this.lastMessage = performance.now()
    this.timer = setInterval(() => this.checkPulse(), PING_INTERVAL)
    this.emit('open')
    this.send({ type: 'ping', time: performance.now() })
  }

  private checkPulse() {
    this.messageCount = this.refusalCount = this.leftCount = 0
    if (this.isAway) return
    if (performance.now() - this.lastMessage > MAX_SILENCE) this.link.renew()
    else this.send({ type: 'ping', time: performance.now() })
  }

  private receive(text: string | Buffer | ArrayBuffer) {
    const message = typeof text === 'string' ? readPeerMessage(text) : undefined
    const isPing = message?.type === 'ping' || message?.type === 'pong'
    this.messageCount += isPing ? PING_COST : 1
    if (!message || this.messageCount > MAX_MESSAGES) return this.emit('useless', 'it sent what no launcher sends')
    this.hearOf()
    if (message.type === 'ping') this.send({ ...message, type: 'pong' })
    else if (message.type !== 'pong') this.emit('message', message)
    else this.emit('ping', Math.max(0, Math.round(performance.now() - message.time)))
  }

  private accept(channel: PeerChannel) {
    const request = readStreamRequest(channel.getLabel())
    if (!request || this.acceptedCount >= MAX_STREAMS) {
      channel.close()
      this.emit('useless', request ? 'it opened too many channels' : 'it opened a channel for nothing')
      return
    }
    const stream = this.hold(new ChannelStream(channel, this, request.type === 'port' ? undefined : this.fileFlow))
    this.acceptedCount++
    stream.on('close', () => this.acceptedCount--)
    stream.on('error', ({ name }) => {
      if (name === 'PeerDisconnectedError' && !stream.hasGiven && ++this.leftCount > MAX_LEFT) this.emit('useless', 'it opens channels for nothing')
    })
    this.emit('request', request, stream)
  }

  private hold(stream: ChannelStream): ChannelStream {
    this.streams.add(stream)
    stream.on('close', () => this.streams.delete(stream))
    // Other errors are handled where the stream is used. A refused stream is used nowhere, and without a listener its error would
    // end the process.
    stream.on('error', ({ name, message }) => {
      if (name === 'PeerProtocolError') this.emit('useless', message)
    })
    return stream
  }
}
