import { randomBytes } from 'node:crypto'
import { EventEmitter } from 'node:events'
import { setTimeout } from 'node:timers/promises'
import type { DataChannel, PeerConnection, SelectedCandidateInfo } from 'node-datachannel'
import { AnyError } from '#shared/exceptions/AnyError'
import type { ConnectionCandidate } from '#shared/state/PeerState'
import type { LocalRelay } from '../nat/LocalRelay.ts'
import type { Endpoint } from '../nat/stun.ts'
import { addCandidate, LANES, type PeerChannel, type PeerLink, type PeerLinkEvents } from './PeerLink.ts'

type Library = typeof import('node-datachannel')

export interface NativeLinkOptions {
  id: string
  /** The token's description that this side answers; absent on the side that begins. */
  offer?: string
  /** The UDP port, which is this connection's alone. */
  port: number
  certificate: { cert: string; private: string }
  /** Those that tell the outside address. */
  stunServers: string[]
  /** They end with the connection. */
  relays: LocalRelay[]
  /** Where the router lets the other side in to the port, if it does. */
  outside?: Promise<Endpoint | undefined>
}

/** How long the network gets to free the port of a try that has failed. */
const PAUSE_BETWEEN_TRIES = 200
const LAST_WORD_TIME = 100
/** Between two tries to find a way back. Within one, the library asks ever more seldom whether the other side is there. */
const LONGEST_TRY = 5000
const HAS_ENDED = /^(failed|closed)$/
const IS_LOST = /^(disconnected|failed|closed)$/
/** What the library writes into its descriptions. A browser chooses another port each time, and is not found again. */
const IS_OF_LIBRARY = /^o=rtc /m
/** How long two sides that have lost each other look for a way. */
const PATIENCE = 5 * 60_000
/** Of the side that began: it knows that the other one is there. */
const MAX_TRIES = 4
/** Of the side that answered, until it tells its player: five minutes. The other one may still have to enter the answer. */
const HOPEFUL_TRIES = 8
/**
 * In a description: one line for each address. In a group, anybody can tell of a move in anybody's name: with one that the
 * library refuses, two friends would never find each other again.
 */
const CANDIDATES = /^a=candidate:\S+ 1 UDP [1-3]?\d{1,9} [\da-f.:]+ \d+ typ \w.*\r\n/gim
/** The part of a connection that has the channels, as descriptions name it. */
const DATA = '0'

/** A connection by the native library. */
export class NativeLink extends EventEmitter<PeerLinkEvents> implements PeerLink {
  readonly initiator: boolean
  /** Stay the same in every try: the other side holds a token with them. */
  private readonly credentials = { iceUfrag: randomBytes(4).toString('hex'), icePwd: randomBytes(16).toString('hex') }
  private connection?: PeerConnection
  /** What the other side said, on the side that began. */
  private answer?: string
  /** Where else the other side can be found by now. */
  private candidates: string[] = []
  private tries = 1
  private wasConnected = false
  /** When the way to the other side broke, for as long as there is no other. */
  private lostAt?: number
  private isClosed = false

  constructor(
    private readonly library: Library,
    private readonly options: NativeLinkOptions,
  ) {
    super()
    this.initiator = !options.offer
  }

  get certificate() {
    return /^a=fingerprint:(.*)/m.exec(this.options.offer ?? this.answer ?? '')?.[1]
  }

  acceptAnswer(description: string) {
    if (this.answer !== undefined) return this.correctAnswer(description)
    const connection = this.getConnection()
    this.answer = description
    try {
      connection.setRemoteDescription(description, 'answer')
    } catch (error) {
      // Otherwise the description was good, but the connection has failed already, and is tried again.
      if (!HAS_ENDED.test(connection.state())) {
        this.answer = undefined
        throw error
      }
    }
  }

  openChannel(label: string): PeerChannel {
    return this.guardChannel(this.getConnection().createDataChannel(label))
  }

  close() {
    if (this.isClosed) return
    this.isClosed = true
    this.connection?.close()
    for (const relay of this.options.relays) relay.close()
  }

  learn(description: string) {
    this.candidates = description.match(CANDIDATES) ?? []
    if (this.lostAt === undefined) return
    for (const candidate of this.candidates) this.connection?.addRemoteCandidate(candidate, DATA)
  }

  renew() {
    if (!this.wasConnected || !this.connection || this.isClosed) return
    if (!IS_OF_LIBRARY.test(this.options.offer ?? this.answer!)) {
      // There is no other way, so silence alone is no reason to give up this one.
      if (IS_LOST.test(this.connection.state())) this.emit('connectionState', 'closed')
      return
    }
    if (this.lostAt === undefined) {
      this.lostAt = performance.now()
      this.emit('connectionState', 'disconnected')
    }
    if (performance.now() - this.lostAt < PATIENCE) void this.retry()
    else this.emit('connectionState', 'closed')
  }

  start() {
    const { id, offer, port, certificate, stunServers, relays } = this.options
    const connection = new this.library.PeerConnection(id, {
      iceServers: [...stunServers, ...relays.map(({ server }) => server)],
      portRangeBegin: port,
      portRangeEnd: port,
      certificatePemFile: certificate.cert,
      keyPemFile: certificate.private,
      disableAutoNegotiation: true,
    })
    this.connection = connection
    // What an earlier try still has to say concerns nobody.
    const whenCurrent = <Args extends unknown[]>(listener: (...args: Args) => void) =>
      this.guard((...args: Args) => {
        if (connection === this.connection && !this.isClosed) listener(...args)
      })
    connection.onStateChange(whenCurrent((state) => this.follow(state)))
    connection.onSignalingStateChange(whenCurrent((state) => this.emit('signalingState', state)))
    connection.onGatheringStateChange(
      whenCurrent((state) => {
        const { sdp } = connection.localDescription() ?? {}
        if (state === 'complete' && sdp) void (this.wasConnected ? this.tellOfMove(sdp) : this.describe(sdp))
        else if (!this.wasConnected) this.emit('gatheringState', state === 'in-progress' ? 'gathering' : state)
      }),
    )
    connection.onDataChannel(whenCurrent((channel) => this.emit('channel', this.guardChannel(channel))))
    if (offer) {
      // This side leaves the first word of the handshake to the other: hellos of earlier tries would wait there and spoil it.
      connection.setRemoteDescription(this.update(offer).replace('a=setup:actpass', 'a=setup:active'), 'offer')
      connection.setLocalDescription('answer', this.credentials)
    } else {
      for (const label of LANES) this.emit('channel', this.openChannel(label))
      connection.setLocalDescription('offer', this.credentials)
      if (this.answer) connection.setRemoteDescription(this.update(this.answer), 'answer')
    }
  }

  /** What a listener throws would reach no handler: the library ends the whole process, with the connections to all friends. */
  private guard<Args extends unknown[]>(listener: (...args: Args) => void) {
    return (...args: Args) => {
      try {
        listener(...args)
      } catch (error) {
        this.emit('mistake', error as Error)
      }
    }
  }

  private guardChannel(channel: DataChannel): PeerChannel {
    for (const name of ['onOpen', 'onClosed', 'onMessage'] as const) {
      const attach = channel[name].bind(channel) as (listener: (...args: unknown[]) => void) => void
      Object.defineProperty(channel, name, { value: (listener: (...args: unknown[]) => void) => attach(this.guard(listener)) })
    }
    return channel
  }

  /** Tells what is known at once: the router may take a while. */
  private async describe(description: string) {
    this.emit('description', description)
    const outside = await this.options.outside
    if (this.isClosed) return
    if (outside) this.emit('description', addCandidate(description, outside))
    this.emit('gatheringState', 'complete')
  }

  /** The other side has the token that brought them together, and gets another only where somebody can pass it on. */
  private async tellOfMove(description: string) {
    const outside = await this.options.outside
    // The port that the router has opened stays when the address changes.
    const [, address = outside?.address] = /([\d.]+) \d+ typ srflx/.exec(description) ?? []
    if (!this.isClosed) this.emit('moved', outside ? addCandidate(description, { ...outside, address: address! }) : description)
  }

  /** The library takes one answer, and looks for whoever gave it for minutes. */
  private correctAnswer(description: string) {
    if (description === this.answer || this.wasConnected) return
    this.answer = description
    this.tries = 0
    // Between two tries, the next one begins with it.
    if (this.connection) void this.retry()
  }

  /** With what is known of a move, in place of the line by which the library takes no more addresses. */
  private update(description: string) {
    return this.wasConnected ? description.replace(/a=end-of-candidates\r?\n|$/, () => this.candidates.join('')) : description
  }

  private getConnection(): PeerConnection {
    if (!this.connection) throw new AnyError('PeerDisconnectedError', 'There is no connection to the other player at the moment')
    return this.connection
  }

  private follow(state: string) {
    if (state === 'connected') {
      this.wasConnected = true
      this.lostAt = undefined
    } else if (this.wasConnected) {
      if (IS_LOST.test(state)) this.renew()
      return
    }
    // The library gives up after half a minute, but a friend may enter the token that they got much later. And on a fast
    // network it sometimes greets the other side before it has noted whom to expect, and then takes it for a stranger.
    if (state === 'failed' && (!this.initiator || this.tries < MAX_TRIES)) {
      if (this.tries === HOPEFUL_TRIES) this.emit('connectionState', 'disconnected')
      void this.retry()
    } else if (state === 'connected' || this.tries <= HOPEFUL_TRIES) this.emit('connectionState', state)
    const pair = state === 'connected' && this.connection!.getSelectedCandidatePair()
    if (pair) this.emit('selected', { local: toCandidate(pair.local), remote: toCandidate(pair.remote) })
  }

  private async retry() {
    this.tries++
    const failed = this.connection
    this.connection = undefined
    // Whoever gave an outdated answer may just have come in by it.
    this.emit('lost')
    // The other side's last word may still be on its way through the library.
    await setTimeout(LAST_WORD_TIME)
    failed?.close()
    await setTimeout(PAUSE_BETWEEN_TRIES)
    if (this.isClosed) return
    try {
      this.start()
    } catch {
      return void this.emit('connectionState', 'failed')
    }
    if (this.lostAt !== undefined) void this.endInTime(this.getConnection())
  }

  private async endInTime(connection: PeerConnection) {
    await setTimeout(LONGEST_TRY)
    if (connection === this.connection && !this.isClosed && connection.iceState() === 'checking') this.renew()
  }
}

const toCandidate = ({ type, address, port }: SelectedCandidateInfo) => ({ type, address, port }) as ConnectionCandidate
