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
import type { ChannelStream } from './links/ChannelStream.ts'
import type { PeerLink } from './links/PeerLink.ts'
import { writeToken } from './links/tokens.ts'
import type { PeerMessage, StreamRequest } from './messages.ts'
import { Peer } from './Peer.ts'
import { toPeerUserInfo } from './players.ts'
import type { CommitPeerState } from './processContract.ts'
import { Throttle } from './Throttle.ts'

/** Minimum time between two reads of the list of files that a friend shares, in ms. */
const SHARE_INTERVAL = 5000

/** What this launcher shares with friends, and what it does for each connection. The same for all connections. */
export interface OwnSide {
  commit: CommitPeerState
  log(message: string): void
  /** Creates the message that introduces this launcher and its player. */
  greet(): PeerMessage
  exposedPorts: ExposedPort[]
  sharedGame?: SharedGame
  /** Files and ports that were ever shared. A request for one that no longer is counts as no misuse: the friend may not know yet. */
  given: Set<string | number>
  readGame: ReadFriendGame
  /** Whether friends may connect to this port of the user's machine. */
  isOpenPort(port: number): boolean
  /** Announces a friend's world to the games on this machine. */
  announceGame(port: number, text: string): void
  announcePort(port: PeerPort): void
  /** Called when the friend's launcher has told its id. */
  meet(friend: Friend): void
  /** Called when the connection to a friend has ended. */
  part(friend: Friend): void
  /** Called when this launcher ends the connection, so that the user's group of players does not restore it. */
  avoid(friend: Friend): void
  /** Sends the friend a token with this machine's new network addresses. */
  tellOfMove(friend: Friend, token: string): void
}

/** One connection to a friend, with the friend's ports and shared instance. Writes all changes to the shared state. */
export class Friend {
  /** Id of the friend's launcher, known after its first message. */
  remoteId?: string
  /** Whether this launcher has got the other player's answer to its offer. */
  private isAnswered = false
  private isOver = false
  private readonly ownToken = createPromiseSignal<string>()
  private name: string
  /** The instance that the friend shares, if any. */
  game?: FriendGame
  /** Settled once the manifest of the instance that the friend shares now has been read. */
  private reading?: Promise<void>
  /** Cancels the reading of a manifest that the friend no longer shares. */
  private sharing = new AbortController()
  private nextReading = 0
  private readonly giving = pLimit(MAX_REQUESTS)
  private readonly player = new Throttle<PeerUserInfo>((info) => this.own.commit('connectionUserInfo', { id: this.id, info }))
  private readonly ping = new Throttle<number>((ping) => this.own.commit('connectionPing', { id: this.id, ping }))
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

  /** Starts to connect to the friend. Throws if the other player's token cannot be answered. */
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

  /** Whether the other player's answer can be entered. Until the players are connected, a second one can replace an outdated one. */
  get takesAnswer() {
    return this.link.initiator && !this.isConnected && !this.remoteId && !this.isOver
  }

  /** Whether this launcher has made an offer that the other player has not answered yet. */
  get waitsForAnswer() {
    return this.link.initiator && !this.isAnswered && !this.isOver
  }

  /** The text that the other player needs to connect. Settled once all network addresses of this machine are known. */
  get token(): Promise<string> {
    return this.ownToken.promise
  }

  acceptAnswer(description: string) {
    this.link.acceptAnswer(description)
    this.isAnswered = true
  }

  /** Checks whether the friend still answers, and tries to restore the connection if not. */
  async seek(): Promise<boolean> {
    const answers = await this.peer.answers()
    if (!answers) this.link.renew()
    return answers
  }

  /** @param description session description with the friend's new addresses */
  learn(description: string) {
    this.link.learn(description)
    if (this.isReachable) void this.seek()
  }

  send(message: PeerMessage) {
    this.peer.send(message)
  }

  /** The instance that the friend shares. Waits while its manifest is being read. */
  async findGame(): Promise<FriendGame | undefined> {
    for (let reading; reading !== this.reading;) await (reading = this.reading)
    return this.game
  }

  async findFile(path: string): Promise<FriendFile | undefined> {
    const game = await this.findGame()
    const size = this.isConnected ? game?.sizes.get(path) : undefined
    return size === undefined ? undefined : { size, read: (first, last) => this.peer.openStream({ type: 'file', path, first, last }) }
  }

  /** Closes the connection, but keeps it in the user's list of connections, which shows that it has ended. */
  end() {
    this.own.commit('connectionStateChange', { id: this.id, connectionState: 'closed' })
    this.own.avoid(this)
    this.leave()
  }

  drop() {
    this.leave()
    this.own.commit('connectionDrop', this.id)
  }

  /** Closes the connection and the local ports that lead to the friend, and removes the instance that the friend shares. */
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
      // Download URLs of installed files contain this id, so it must not change during the connection.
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
      // The friend has stopped sharing, or shares something else by now.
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
    // A launcher never has more requests open at a time. Other programs could make this launcher open any number of files.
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
  // A client may send many requests and cancel each at once. The pause lets other connections pass, and shows which are cancelled.
  await setImmediate()
  if (!stream.destroyed) await pipeline(open(), stream)
}

/** Pipes data between a local program and a friend, until one side closes. */
function join(socket: Socket, stream: ChannelStream) {
  socket.setNoDelay()
  pipeline(socket, stream, socket).catch(() => {
    socket.destroy()
    stream.destroy()
  })
}
