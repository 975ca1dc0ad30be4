import { EventEmitter } from 'node:events'
import { setTimeout } from 'node:timers/promises'
import { ChannelStream, type StreamOwner } from './links/ChannelStream.ts'
import { FileFlow } from './links/FileFlow.ts'
import { CONTROL_CHANNEL, trySend, type PeerChannel, type PeerLink } from './links/PeerLink.ts'
import { readPeerMessage, readStreamRequest, type PeerMessage, type StreamRequest } from './messages.ts'

interface PeerEvents {
  /** The two launchers can talk. */
  open: []
  message: [message: PeerMessage]
  /** The other side asks for something, which the stream is to carry. */
  request: [request: StreamRequest, stream: ChannelStream]
  /** In milliseconds. */
  ping: [time: number]
  /** The connection is of no more use: the other side is silent, or does not keep to the rules. */
  useless: [reason: string]
}

const PING_INTERVAL = 3000
const MAX_SILENCE = 8000
/** For the answer to one ping, when there is reason to think that the way has broken. */
const ANSWER_TIME = 2500
/** Between two pings. A launcher with much to tell stays far below. */
const MAX_MESSAGES = 500
/** What a ping counts. Older launchers measure the way by them while they give files, some hundred times in a second. */
const PING_COST = 0.1
/** That the other side may open. */
const MAX_STREAMS = 256
/** That this side opens for programs. It leaves room for files, and for those of whose end the other side has not heard yet. */
const MAX_OWN_STREAMS = MAX_STREAMS / 2
/** Between two pings. Some are in order: a friend can ask for the list of a game just when that is no longer shared. */
const MAX_REFUSALS = 100
/**
 * Between two pings: streams that the other side opens, and leaves before it gets anything. Whoever gives up a download leaves
 * some dozens. Whoever has got a file leaves its stream, too, and that may be thousands.
 */
const MAX_LEFT = 1000

/** The launcher at the other end of a connection: what it says, and the streams between both. */
export class Peer extends EventEmitter<PeerEvents> implements StreamOwner {
  private control?: PeerChannel
  private hadControl = false
  /** Also keeps them from being collected in the middle of their work. */
  private readonly streams = new Set<ChannelStream>()
  private acceptedCount = 0
  private readonly fileFlow = new FileFlow()
  private timer?: NodeJS.Timeout
  private lastMessage = 0
  /** The two sides have lost each other, and look for a way. */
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

  /** Whether what is said arrives: not while the two sides look for each other. */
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

  /** Whether a program may have one more stream. */
  get hasRoom() {
    return this.isOpen && this.streams.size - this.acceptedCount < MAX_OWN_STREAMS
  }

  hearOf() {
    this.lastMessage = performance.now()
  }

  /** Whether the other side still says something. */
  async answers(): Promise<boolean> {
    if (!this.isReachable) return false
    const askedAt = performance.now()
    this.send({ type: 'ping', time: askedAt })
    await setTimeout(ANSWER_TIME)
    return this.isReachable && this.lastMessage > askedAt
  }

  send(message: PeerMessage) {
    // It is said again and again, and all of that would arrive at once.
    if (this.isAway && message.type === 'game') return
    if (this.control) trySend(this.control, JSON.stringify(message))
  }

  openStream(request: StreamRequest): ChannelStream {
    return this.hold(new ChannelStream(this.link.openChannel(JSON.stringify(request), request.type !== 'port'), this))
  }

  /** Gives nothing to a request for what never was shared. */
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
    // Whoever uses the stream hears of its other failures; one that was refused has nobody.
    stream.on('error', ({ name, message }) => {
      if (name === 'PeerProtocolError') this.emit('useless', message)
    })
    return stream
  }
}
