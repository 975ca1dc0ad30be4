import { connect, type Socket } from 'node:net'
import { addAbortSignal, type Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { setImmediate, setTimeout } from 'node:timers/promises'
import pLimit from 'p-limit'
import type { PeerPort } from '#shared/services/PeerService'
import type { ExposedPort, PeerUserInfo } from '#shared/state/PeerState'
import { createPromiseSignal } from '#shared/util/promiseSignal'
import { MAX_REQUESTS, type FriendFile } from './files/FileServer.ts'
import type { FriendGame, ReadFriendGame } from './files/FriendGame.ts'
import { receiveManifest } from './files/readManifest.ts'
import type { SharedGame } from './files/SharedGame.ts'
import { FriendPorts } from './games/FriendPorts.ts'
import { LatestWord } from './LatestWord.ts'
import type { ChannelStream } from './links/ChannelStream.ts'
import type { PeerLink } from './links/PeerLink.ts'
import { writeToken } from './links/tokens.ts'
import type { PeerMessage, StreamRequest } from './messages.ts'
import { Peer } from './Peer.ts'
import { toPeerUserInfo } from './players.ts'
import type { CommitPeerState } from './processContract.ts'

/** What a friend shares is read once in this time, however often they share anew. In milliseconds. */
const SHARE_INTERVAL = 5000

/** What every connection needs of this side. */
export interface OwnSide {
  commit: CommitPeerState
  log(message: string): void
  /** Says who plays here. */
  greet(): PeerMessage
  exposedPorts: ExposedPort[]
  sharedGame?: SharedGame
  /** The paths and ports that friends could ever have. Who still asks for one has not heard yet that it is gone. */
  given: Set<string | number>
  readGame: ReadFriendGame
  /** Whether a program on this machine may be reached at the port. */
  isOpenPort(port: number): boolean
  /** Makes a world of a friend known to the games of this machine. */
  announceGame(port: number, text: string): void
  announcePort(port: PeerPort): void
  /** The launcher over there has said who it is. */
  meet(friend: Friend): void
  /** A connection has ended. */
  part(friend: Friend): void
  /** This side wants no more of the friend. */
  avoid(friend: Friend): void
  /** The friend is to look for this side elsewhere. */
  tellOfMove(friend: Friend, token: string): void
}

/** One connection, with all that the other player brings along: what it does shows in the shared state. */
export class Friend {
  /** The launcher over there, once it has said who it is. */
  remoteId?: string
  /** Whether the other side's answer has been entered, on the side that began. */
  private isAnswered = false
  private isOver = false
  private readonly ownToken = createPromiseSignal<string>()
  private name: string
  /** What the friend shares; absent while they share nothing. */
  game?: FriendGame
  /** Under way for as long as only the friend knows what they share now. */
  private reading?: Promise<void>
  /** Ends the reading of what the friend shared before. */
  private sharing = new AbortController()
  private nextReading = 0
  private readonly giving = pLimit(MAX_REQUESTS)
  private readonly player = new LatestWord<PeerUserInfo>((info) => this.own.commit('connectionUserInfo', { id: this.id, info }))
  private readonly ping = new LatestWord<number>((ping) => this.own.commit('connectionPing', { id: this.id, ping }))
  private readonly peer: Peer
  private readonly ports: FriendPorts

  constructor(
    readonly id: string,
    private readonly link: PeerLink,
    private readonly own: OwnSide,
  ) {
    const { commit } = own
    this.name = id.slice(0, 6)
    commit('connectionAdd', {
      id,
      initiator: link.initiator,
      userInfo: { id: '', name: '', avatar: '', textures: { SKIN: { url: '' } } },
      triedIceServers: [],
      preferredIceServers: [],
      localDescriptionSDP: '',
      connectionState: 'new',
      iceGatheringState: 'new',
      signalingState: 'stable',
      ping: 0,
    })
    let token = ''
    const toToken = (description: string) => writeToken({ type: link.initiator ? 'offer' : 'answer', id, description })
    link.on('moved', (description) => own.tellOfMove(this, toToken(description)))
    link.on('description', (description) => {
      token = toToken(description)
      commit('connectionLocalDescription', { id, description: token })
    })
    link.on('gatheringState', (iceGatheringState) => {
      commit('iceGatheringStateChange', { id, iceGatheringState })
      if (iceGatheringState === 'complete') this.ownToken.resolve(token)
    })
    link.on('signalingState', (signalingState) => commit('signalingStateChange', { id, signalingState }))
    link.on('selected', (pair) => commit('connectionSelectedCandidate', { id, ...pair }))
    link.on('connectionState', (state) => {
      commit('connectionStateChange', { id, connectionState: state })
      if (state === 'failed' || state === 'closed') this.leave()
    })

    this.ports = new FriendPorts({
      connect: (port, socket) => {
        if (this.peer.hasRoom) join(socket, this.peer.openStream({ type: 'port', port }))
        else socket.destroy()
      },
      onOpen: (port, text) => {
        if (text !== undefined) own.announceGame(port, text)
        own.announcePort({ port, session: id })
      },
    })
    this.peer = new Peer(link)
    this.peer.on('open', () => this.introduce())
    this.peer.on('message', (message) => this.receive(message))
    this.peer.on('request', (request, stream) => this.serve(request, stream))
    this.peer.on('ping', (ping) => this.ping.hear(ping))
    this.peer.on('useless', (reason) => {
      if (this.isOver) return
      own.log(`Disconnect from ${this.name}: ${reason}`)
      this.end()
    })
  }

  /** Looks for a way to the friend. Fails when the token that brought them here cannot be answered. */
  start() {
    this.link.start()
  }

  get isConnected() {
    return this.peer.isOpen
  }

  get isReachable() {
    return this.peer.isReachable
  }

  get hasEnded() {
    return this.isOver
  }

  get certificate() {
    return this.link.certificate
  }

  /** Whether the other player's answer can be entered. Until the two meet, that is also another one: the first may be outdated. */
  get takesAnswer() {
    return this.link.initiator && !this.isConnected && !this.remoteId && !this.isOver
  }

  /** Whether nobody has answered yet. */
  get waitsForAnswer() {
    return this.link.initiator && !this.isAnswered && !this.isOver
  }

  /** What the other side must enter, once it is complete. */
  get token(): Promise<string> {
    return this.ownToken.promise
  }

  acceptAnswer(description: string) {
    this.link.acceptAnswer(description)
    this.isAnswered = true
  }

  /** Finds out whether the friend still answers, and looks for another way if not. */
  async seek(): Promise<boolean> {
    const answers = await this.peer.answers()
    if (!answers) this.link.renew()
    return answers
  }

  /** @param description what the friend tells after a move */
  learn(description: string) {
    this.link.learn(description)
    if (this.isReachable) void this.seek()
  }

  send(message: PeerMessage) {
    this.peer.send(message)
  }

  /** What the friend shares. When they have just said that it is something else, this waits for it. */
  async findGame(): Promise<FriendGame | undefined> {
    for (let reading; reading !== this.reading;) await (reading = this.reading)
    return this.game
  }

  async findFile(path: string): Promise<FriendFile | undefined> {
    const game = await this.findGame()
    const size = this.isConnected ? game?.sizes.get(path) : undefined
    return size === undefined ? undefined : { size, read: (first, last) => this.peer.openStream({ type: 'file', path, first, last }) }
  }

  /** Closes the connection. It stays in the list, for the player to see that it has ended. */
  end() {
    this.own.commit('connectionStateChange', { id: this.id, connectionState: 'closed' })
    this.own.avoid(this)
    this.leave()
  }

  drop() {
    this.leave()
    this.own.commit('connectionDrop', this.id)
  }

  /** What the friend brought along goes with them. */
  private leave() {
    if (this.isOver) return
    this.isOver = true
    this.sharing.abort()
    this.player.end()
    this.ping.end()
    this.ports.closeAll()
    this.peer.close()
    this.setGame(undefined)
    this.own.part(this)
  }

  private introduce() {
    this.send(this.own.greet())
    this.send({ type: 'ports', ports: this.own.exposedPorts })
    if (this.own.sharedGame) this.send({ type: 'sharing', isSharing: true })
  }

  private receive(message: PeerMessage) {
    const { id, own, ports } = this
    if (message.type === 'hello') {
      const info = toPeerUserInfo(message.player)
      this.name = info.name || this.name
      // It stands in the addresses of what is installed, so it must not change under way.
      if (!this.remoteId) {
        this.remoteId = message.remoteId
        own.commit('connectionRemoteSet', { id, remoteId: message.remoteId })
        own.meet(this)
      }
      this.player.hear(info)
    }
    if (message.type === 'game') ports.addGame(message.port, message.text)
    if (message.type === 'ports') ports.setForwarded(message.ports, this.name)
    if (message.type === 'sharing') this.reading = this.followSharing(message.isSharing)
  }

  private async followSharing(isSharing: boolean) {
    this.sharing.abort()
    const { signal } = (this.sharing = new AbortController())
    if (!isSharing) return this.setGame(undefined)
    if (!this.remoteId) return
    try {
      await setTimeout(Math.max(0, this.nextReading - performance.now()), undefined, { signal })
      this.nextReading = performance.now() + SHARE_INTERVAL
      const stream = addAbortSignal(signal, this.peer.openStream({ type: 'manifest' }))
      const game = await this.own.readGame(await receiveManifest(stream), this.remoteId)
      signal.throwIfAborted()
      this.setGame(game)
    } catch (error) {
      // The friend has ended the share meanwhile, or shares something else.
      if (signal.aborted) return
      this.own.log(`Fail to read what ${this.name} shares: ${(error as Error).message}`)
      if ((error as Error).name === 'PeerProtocolError') this.end()
    }
  }

  private setGame(game: FriendGame | undefined) {
    if (!game && !this.game) return
    this.game = game
    this.own.commit('connectionShareManifest', { id: this.id, manifest: game?.info })
  }

  private serve(request: StreamRequest, stream: ChannelStream) {
    const { own } = this
    if (request.type === 'port') {
      if (own.isOpenPort(request.port)) join(connect({ port: request.port, host: '127.0.0.1', allowHalfOpen: true }), stream)
      else this.refuse(stream, request.port)
      return
    }
    const game = own.sharedGame
    // Friends ask for no more at a time. Those who do, and leave again, would have a file open for each.
    if (this.giving.pendingCount > MAX_REQUESTS) return this.peer.refuse(stream)
    const open = request.type === 'manifest' ? game?.readManifest : game?.findFile(request.path, request.first, request.last)
    if (open) this.giving(() => give(open, stream)).catch(() => {})
    else this.refuse(stream, request.type === 'file' ? request.path : undefined)
  }

  private refuse(stream: ChannelStream, wanted?: string | number) {
    if (wanted !== undefined && this.own.given.has(wanted)) stream.destroy()
    else this.peer.refuse(stream)
  }
}

async function give(open: () => Readable, stream: ChannelStream) {
  // Whoever asks over and over, and leaves at once each time, would keep the others waiting.
  await setImmediate()
  if (!stream.destroyed) await pipeline(open(), stream)
}

/** Carries a connection in both directions, until one side ends it. */
function join(socket: Socket, stream: ChannelStream) {
  socket.setNoDelay()
  pipeline(socket, stream, socket).catch(() => {
    socket.destroy()
    stream.destroy()
  })
}
