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
  /** The other player's session description that this launcher answers; absent if this launcher makes the offer. */
  offer?: string
  /** The UDP port of this machine for the connection. No other connection uses it. */
  port: number
  certificate: { cert: string; private: string }
  /** Servers that tell the address under which the internet sees this machine. */
  stunServers: string[]
  /** Relays for the case that the two machines cannot reach each other directly. They are closed with this connection. */
  relays: LocalRelay[]
  /** The address on the internet that leads to `port`, if the router forwards it. */
  outside?: Promise<Endpoint | undefined>
}

/** How long the system gets to free the UDP port of a failed attempt to connect, in ms. */
const PAUSE_BETWEEN_TRIES = 200
const LAST_WORD_TIME = 100
/** Timeout for an attempt to restore the connection, in ms. In a longer one, the library would send requests ever less often. */
const LONGEST_TRY = 5000
const HAS_ENDED = /^(failed|closed)$/
const IS_LOST = /^(disconnected|failed|closed)$/
/** Matches descriptions of the WebRTC library. Connections to browsers cannot be restored: these choose a new port each time. */
const IS_OF_LIBRARY = /^o=rtc /m
/** How long the two launchers try to restore a broken connection, in ms. */
const PATIENCE = 5 * 60_000
/** Maximum number of attempts to connect for the launcher that made the offer. It has the answer, so the other player is there. */
const MAX_TRIES = 4
/**
 * Number of attempts, in about five minutes, after which the launcher that answers an offer shows that it is disconnected. It goes
 * on trying: the other player may still enter the answer.
 */
const HOPEFUL_TRIES = 8
/**
 * Matches the ICE candidates in a session description. In a group, anybody can send these in another member's name. If one is
 * invalid, the library refuses it, and two friends could never restore their connection.
 */
const CANDIDATES = /^a=candidate:\S+ 1 UDP [1-3]?\d{1,9} [\da-f.:]+ \d+ typ \w.*\r\n/gim
/** The name of the section for channels in session descriptions. */
const DATA = '0'

/** A connection to a friend by the native WebRTC library. */
export class NativeLink extends EventEmitter<PeerLinkEvents> implements PeerLink {
  readonly initiator: boolean
  /** Login data of this connection for every attempt. It never changes, because the other player has a token with it. */
  private readonly credentials = { iceUfrag: randomBytes(4).toString('hex'), icePwd: randomBytes(16).toString('hex') }
  private connection?: PeerConnection
  /** The other player's answer to this launcher's offer. */
  private answer?: string
  /** The new network addresses of the friend's machine, as ICE candidates. */
  private candidates: string[] = []
  private tries = 1
  private wasConnected = false
  /** When the connection broke; undefined while it works. */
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
      // A connection that has failed takes no description. The next attempt to connect uses this one.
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
      // This connection cannot be restored, so silence alone is no reason to close it.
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
    // Events of earlier attempts to connect are ignored.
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
      // The friend's launcher has to begin the DTLS handshake. Leftovers of earlier attempts by this one would spoil it.
      connection.setRemoteDescription(this.update(offer).replace('a=setup:actpass', 'a=setup:active'), 'offer')
      connection.setLocalDescription('answer', this.credentials)
    } else {
      for (const label of LANES) this.emit('channel', this.openChannel(label))
      connection.setLocalDescription('offer', this.credentials)
      if (this.answer) connection.setRemoteDescription(this.update(this.answer), 'answer')
    }
  }

  /** Catches errors in a listener of the WebRTC library, which would otherwise end the process, with all friends' connections. */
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

  /** Announces this machine's session description at once, and again if the router opens a port, which can take a while. */
  private async describe(description: string) {
    this.emit('description', description)
    const outside = await this.options.outside
    if (this.isClosed) return
    if (outside) this.emit('description', addCandidate(description, outside))
    this.emit('gatheringState', 'complete')
  }

  /** Announces this machine's new network addresses, which reach the friend's launcher only through a group. */
  private async tellOfMove(description: string) {
    const outside = await this.options.outside
    // The port that the router has opened stays the same when this machine's address changes.
    const [, address = outside?.address] = /([\d.]+) \d+ typ srflx/.exec(description) ?? []
    if (!this.isClosed) this.emit('moved', outside ? addCandidate(description, { ...outside, address: address! }) : description)
  }

  /** Tries again to connect, with another answer. The WebRTC library takes only one per connection, and tries it for minutes. */
  private correctAnswer(description: string) {
    if (description === this.answer || this.wasConnected) return
    this.answer = description
    this.tries = 0
    // In the pause between two attempts there is no connection. The next attempt uses the new answer.
    if (this.connection) void this.retry()
  }

  /** Adds the friend's new addresses to a session description, in place of the line after which the library takes no more. */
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
    // The WebRTC library gives up after half a minute, but the friend may enter the token much later. On a fast network, it may
    // also begin the handshake before it knows the friend's certificate, and then refuse it.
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
    // The friend's launcher may just have connected by an outdated answer.
    this.emit('lost')
    // The WebRTC library may still be delivering the friend's last message.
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
