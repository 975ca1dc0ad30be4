import { EventEmitter } from 'node:events'
import type { IceServer as LibraryServer } from 'node-datachannel'
import { AnyError } from '#shared/exceptions/AnyError'
import type { ChannelReport, LinkReport } from '#shared/bridge/playerLinks'
import type { IceServer } from '#shared/state/PeerState'
import type { Endpoint } from '../nat/stun.ts'
import { addCandidate, LANES, type PeerChannel, type PeerLink, type PeerLinkEvents } from './PeerLink.ts'
import type { WindowBrowser } from './WindowBrowser.ts'

export interface BrowserLinkOptions {
  /** The other player's session description that this launcher answers; absent if this launcher makes the offer. */
  offer?: string
  iceServers: (string | LibraryServer)[]
  /** Asks the router to forward a UDP port. Returns its outside address; undefined if the router refuses. */
  openPort(port: number): Promise<Endpoint | undefined>
}

/** A connection to a friend by the browser of the multiplayer window. */
export class BrowserLink extends EventEmitter<PeerLinkEvents> implements PeerLink {
  readonly initiator: boolean
  private readonly number: number
  private isAnswered = false

  constructor(
    private readonly browser: WindowBrowser,
    private readonly options: BrowserLinkOptions,
  ) {
    super()
    this.initiator = !options.offer
    this.number = browser.nextNumber()
  }

  start() {
    const { browser, number: link } = this
    const { offer, iceServers } = this.options
    browser.links.set(link, this)
    browser.order({ type: 'create', link, iceServers: iceServers.map(toBrowserServer) })
    if (this.initiator) for (const label of LANES) this.offerChannel(this.openChannel(label))
    browser.order({ type: 'describe', link, offer })
  }

  acceptAnswer(answer: string) {
    if (this.isAnswered) throw new AnyError('PeerTokenError', 'This connection has an answer already. Begin a new one.')
    this.isAnswered = true
    this.browser.order({ type: 'accept', link: this.number, answer })
  }

  openChannel(label: string): BrowserChannel {
    const { browser, number: link } = this
    const channel = new BrowserChannel(browser, browser.nextNumber(), label)
    browser.order({ type: 'open', link, channel: channel.number, label })
    return channel
  }

  /** Browsers notice a broken connection themselves, and cannot restore one without new tokens. */
  renew() {}
  learn() {}

  close() {
    if (this.browser.links.delete(this.number)) this.browser.order({ type: 'end', link: this.number })
  }

  /** Called when the multiplayer window has closed. */
  lose() {
    this.emit('connectionState', 'closed')
  }

  follow(report: LinkReport) {
    if (report.type === 'channel') this.offerChannel(new BrowserChannel(this.browser, report.channel, report.label))
    else if (report.type === 'selected') this.emit('selected', report)
    else if (report.type === 'description') void this.describe(report.description)
    else this.emit(report.name, report.value)
  }

  /** Announces this machine's session description at once, and again if the router opens a port, which can take a while. */
  private async describe(description: string) {
    this.emit('description', description)
    // The browser chooses the UDP port itself.
    const [, port] = /^a=candidate:.* udp \d+ [\d.]+ (\d+) typ host/m.exec(description) ?? []
    const outside = port && (await this.options.openPort(Number(port)))
    if (!this.browser.links.has(this.number)) return
    if (outside) this.emit('description', addCandidate(description, outside))
    this.emit('gatheringState', 'complete')
  }

  private offerChannel(channel: BrowserChannel) {
    // Browsers notice late that the other side has closed the connection. Its channels close at once.
    if (channel.getLabel() === LANES[0]) channel.onClosed(() => this.emit('connectionState', 'closed'))
    this.emit('channel', channel)
  }
}

class BrowserChannel extends EventEmitter<{ open: []; closed: []; message: [message: string | Buffer] }> implements PeerChannel {
  private isReady = false
  private waiting = 0

  constructor(
    private readonly browser: WindowBrowser,
    readonly number: number,
    private readonly label: string,
  ) {
    super()
    browser.channels.set(number, this)
  }

  getLabel = () => this.label
  isOpen = () => this.isReady
  bufferedAmount = () => this.waiting
  onOpen = (listener: () => void) => void this.on('open', listener)
  onClosed = (listener: () => void) => void this.on('closed', listener)
  onMessage = (listener: (message: string | Buffer) => void) => void this.on('message', listener)

  sendMessage(text: string) {
    this.browser.order({ type: 'text', channel: this.number, text })
    return true
  }

  sendMessageBinary(bytes: Uint8Array) {
    this.browser.sendBytes(this.number, bytes)
    return true
  }

  close() {
    this.isReady = false
    if (this.browser.channels.delete(this.number)) this.browser.order({ type: 'close', channel: this.number })
  }

  receive(message: string | Buffer) {
    this.emit('message', message)
  }

  follow(report: ChannelReport) {
    if (report.type === 'text') {
      this.waiting = report.waiting
      this.receive(report.text)
      return
    }
    this.isReady = report.type === 'opened'
    if (!this.isReady) this.browser.channels.delete(this.number)
    this.emit(this.isReady ? 'open' : 'closed')
  }
}

function toBrowserServer(server: string | LibraryServer): IceServer {
  if (typeof server === 'string') return { urls: server }
  const { hostname, port, username, password } = server
  return { urls: `turn:${hostname}:${port}`, username, credential: password }
}
