import { createHash, randomUUID } from 'node:crypto'
import { setTimeout } from 'node:timers/promises'
import pLimit from 'p-limit'
import { AnyError } from '#shared/exceptions/AnyError'
import type { PeerKernel, PeerPreferences, RemoteDescription } from '#shared/services/PeerService'
import type { ExposedPort, PeerUserInfo } from '#shared/state/PeerState'
import { tryParseUrl } from '#shared/util/tryParseUrl'
import { removeFolder } from '../files/removeFolder.ts'
import { readFriendGame, unpackFiles, type ReadFriendGame } from './files/FriendGame.ts'
import { startFileServer } from './files/FileServer.ts'
import { findChangedFiles, type KnownFiles } from './files/getSharedNow.ts'
import { SharedGame } from './files/SharedGame.ts'
import { Friend, type OwnSide } from './Friend.ts'
import { LanGames } from './games/LanGames.ts'
import { GroupMeeting, type MeetingPlace } from './groups/GroupMeeting.ts'
import { PeerGroup } from './groups/PeerGroup.ts'
import { Kernels } from './links/Kernels.ts'
import { readToken } from './links/tokens.ts'
import { MAX_PORTS, type PeerMessage } from './messages.ts'
import { Outside } from './nat/Outside.ts'
import { toPeerUserInfo } from './players.ts'
import type { PeerHostCalls, PeerProcessCalls, SharedInstance } from './processContract.ts'
import type { ProcessLine } from './ProcessLine.ts'

/** Delay before the process with the connections exits, in ms, so that friends still get the last messages. */
const FAREWELL_TIME = 200

/** Pause between two steps of setting up connections, in ms. Each step blocks this process, which also carries running games. */
const PAUSE_BETWEEN_STEPS = 20

/** With this many connections, players from a group are no longer connected automatically. */
const MAX_FRIENDS = 64

/** All connections to friends, and what this launcher shares with them. */
export class PeerHub implements PeerProcessCalls, MeetingPlace {
  private readonly friends = new Map<string, Friend>()
  /** Connections that are still being set up, by id. They count towards `MAX_FRIENDS`. */
  private readonly coming = new Map<string, Promise<void>>()
  private readonly games = new LanGames()
  private readonly own: OwnSide
  private readonly kernels: Kernels
  private readonly group: PeerGroup
  /** UDP ports that the router may have opened, by the id of their connection. */
  private readonly udpPorts = new Map<string, number>()
  private readonly turns = pLimit(1)
  /** Runs one change of the instance that the user shares at a time, so that the last one wins. */
  private readonly shareInTurn = pLimit(1)
  /** The id by which friends know this launcher. */
  private readonly remoteId: string
  private player: PeerUserInfo = { id: '', name: '', avatar: '', textures: { SKIN: { url: '' } } }

  /**
   * @param sessionId identifies this launcher; friends only get a digest of it
   * @param sharedFolder for copies of the shared files, and nothing else
   * @param readGame reads a friend's manifest. That can take a second, and must not block this process, which carries games
   */
  constructor(
    private readonly host: ProcessLine<PeerHostCalls>,
    sessionId: string,
    private readonly sharedFolder: string,
    private readonly outside: Pick<Outside, keyof Outside> = new Outside((name, payload) => void host.call('commit', name, payload)),
    readGame: ReadFriendGame = readFriendGame,
  ) {
    const remoteId = createHash('sha256').update(sessionId).digest('hex').slice(0, 40)
    this.remoteId = remoteId
    this.own = {
      readGame,
      commit: (name, payload) => void host.call('commit', name, payload),
      log: (message) => void host.call('log', message),
      greet: () => ({ type: 'hello', remoteId, player: this.player }),
      exposedPorts: [],
      given: new Set(),
      isOpenPort: (port) => this.own.exposedPorts.some(([exposed]) => exposed === port) || this.games.isOpen(port),
      announceGame: (port, text) => this.games.announce(port, text),
      announcePort: (port) => void host.call('lan', port),
      meet: (friend) => this.meet(friend),
      part: ({ id, remoteId }) => {
        this.listenForGames()
        this.forgetEnded(remoteId)
        if (remoteId && !this.findConnection(remoteId)) void this.group.greet(remoteId)
        this.closePort(id)
      },
      avoid: ({ remoteId }) => remoteId && this.group.avoid(remoteId),
      tellOfMove: ({ remoteId }, token) => remoteId && this.group.tell(remoteId, token),
    }
    this.kernels = new Kernels(
      (address) => void host.call('multiplayer-browser', address),
      () => this.group.leave(),
    )
    this.group = new PeerGroup(new GroupMeeting(remoteId, this), this.own.commit, () => host.call('getNetwork'))
    this.games.on('game', (port, text) => {
      this.own.given.add(port)
      this.sendToAll({ type: 'game', port, text })
    })
  }

  async start() {
    // Deletes the copies of shared files that a killed process has left behind.
    void this.shareInTurn(() => removeFolder(this.sharedFolder).catch(() => {}))
    const port = await startFileServer((remoteId, path) => {
      const friends = [...this.friends.values()].filter((friend) => friend.remoteId === remoteId)
      // Any launcher can claim the id of another, and then never answer. So the first connection that has the file is used.
      return Promise.any(friends.map(async (friend) => (await friend.findFile(path)) ?? Promise.reject())).catch(() => undefined)
    })
    await this.host.call('multiplayer-port', port)
    void this.outside.look()
  }

  /** Tells friends that the connections close. They would otherwise only notice it by a timeout. */
  async end() {
    this.group.leave()
    for (const friend of this.friends.values()) friend.drop()
    await Promise.all([setTimeout(FAREWELL_TIME), this.outside.end(), this.own.sharedGame?.delete()])
  }

  async initiate() {
    const id = randomUUID()
    await this.connect(id)
    return id
  }

  async setRemoteDescription(remote: RemoteDescription) {
    const { type, id, description } = readToken(remote.description)
    const friend = this.friends.get(id)
    if (type === 'answer') {
      if (!friend?.takesAnswer) throw new AnyError('PeerTokenError', 'This token answers no connection that waits for one.')
      friend.acceptAnswer(description)
    } else {
      if (friend?.takesAnswer) throw new AnyError('PeerTokenError', 'This token is your own. Send it to the other player, who gets one for you.')
      if (friend?.hasEnded && friend.remoteId) throw new AnyError('PeerTokenError', 'This token belongs to a connection that has ended. Begin a new one.')
      // This connection was never established, and the other player may still wait for an answer to the token.
      if (friend?.hasEnded) this.forget(id)
      if (!friend || friend.hasEnded) await this.connect(id, description)
    }
    return id
  }

  makeRoom() {
    const isFull = () => this.friends.size + this.coming.size >= MAX_FRIENDS
    const ended = isFull() && [...this.friends.values()].find(({ hasEnded }) => hasEnded)
    if (ended) this.forget(ended.id)
    return !isFull()
  }

  listConnections() {
    return [...this.friends.values()].filter(({ hasEnded }) => !hasEnded).map(({ id }) => id)
  }

  findConnection(remoteId: string) {
    const connections = [...this.friends.values()].filter((friend) => friend.remoteId === remoteId && !friend.hasEnded)
    return (connections.find(({ isReachable }) => isReachable) ?? connections[0])?.id
  }

  getFriend(id: string) {
    return this.friends.get(id)
  }

  giveUp(id: string) {
    const friend = this.friends.get(id)
    if (!friend || friend.remoteId) return false
    this.forget(id)
    return true
  }

  async drop(id: string) {
    const friend = this.friends.get(id)
    if (friend?.isReachable) this.own.avoid(friend)
    this.forget(id)
  }

  async refreshNat() {
    await this.outside.look()
  }

  async setUserInfo(info: PeerUserInfo) {
    this.player = toPeerUserInfo(info)
    this.sendToAll(this.own.greet())
  }

  async joinGroup(id: string) {
    await this.kernels.prepare()
    this.group.join(id)
  }

  async leaveGroup() {
    this.group.leave()
  }

  async setPreferences({ kernel, allowTurn, preferredTurn }: PeerPreferences): Promise<PeerKernel[]> {
    this.kernels.preferred = kernel
    this.outside.relayChoice = { allowTurn, preferredTurn }
    return this.kernels.list()
  }

  setExposedPorts(ports: ExposedPort[]) {
    this.own.exposedPorts = ports.slice(0, MAX_PORTS)
    for (const [port] of this.own.exposedPorts) this.own.given.add(port)
    this.sendToAll({ type: 'ports', ports: this.own.exposedPorts })
  }

  shareInstance({ instancePath, manifest }: SharedInstance) {
    return this.shareInTurn(async () => {
      const { own } = this
      const previous = own.sharedGame
      own.sharedGame = manifest && (await SharedGame.create(this.sharedFolder, instancePath, manifest))
      for (const { path } of manifest?.files ?? []) own.given.add(path)
      this.sendToAll({ type: 'sharing', isSharing: !!manifest })
      await previous?.delete()
    })
  }

  async getSharedManifest(id: string) {
    return (await this.friends.get(id)?.findGame())?.packedManifest
  }

  async findChangedFiles(known: KnownFiles) {
    const [address = ''] = known.keys()
    const remoteId = tryParseUrl(address)?.host
    const friends = [...this.friends.values()].filter((each) => each.remoteId === remoteId && !each.hasEnded)
    return findChangedFiles(known, await Promise.all(friends.map(({ game }) => (game ? unpackFiles(game) : []))))
  }

  /** Sets up a connection to a friend. If the same token is entered twice at once, both calls get the same connection. */
  private connect(id: string, offer?: string): Promise<void> {
    const coming = this.coming.get(id) ?? this.begin(id, offer).finally(() => this.coming.delete(id))
    this.coming.set(id, coming)
    return coming
  }

  private async begin(id: string, offer?: string) {
    const openPort = (port: number) => {
      this.udpPorts.set(id, port)
      return this.outside.openPort(port)
    }
    try {
      await this.takeTurn()
      const link = await this.kernels.createLink({ id, offer, iceServers: this.outside.getIceServers(), openPort })
      await this.takeTurn()
      const friend = new Friend(id, link, this.own)
      this.friends.set(id, friend)
      friend.start()
    } catch (error) {
      this.forget(id)
      this.closePort(id)
      throw error
    }
  }

  private takeTurn() {
    return this.turns(() => setTimeout(PAUSE_BETWEEN_STEPS))
  }

  private closePort(id: string) {
    const port = this.udpPorts.get(id)
    this.udpPorts.delete(id)
    if (port) void this.outside.closePort(port)
  }

  private meet(friend: Friend) {
    this.group.welcome(friend.remoteId!)
    this.forgetEnded(friend.remoteId)
    this.listenForGames()
    void this.dropDuplicate(friend)
  }

  /**
   * If both players start a connection, they have two, and every world appears twice in their games. The launcher with the
   * smaller id closes the second one. Ids can be forged, so the certificate tells whether it is the same launcher.
   */
  private async dropDuplicate({ id, remoteId, certificate }: Friend) {
    if (!certificate || this.remoteId >= remoteId!) return
    const first = [...this.friends.values()].find((friend) => friend.id !== id && friend.isReachable && friend.certificate === certificate)
    if (await first?.seek()) this.forget(id)
  }

  /** Removes broken connections to a friend's launcher from the list once there is a working one. */
  private forgetEnded(remoteId?: string) {
    const friends = [...this.friends.values()].filter((friend) => remoteId && friend.remoteId === remoteId)
    if (!friends.some(({ isReachable }) => isReachable)) return
    for (const { id, isReachable } of friends) if (!isReachable) this.forget(id)
  }

  private forget(id: string) {
    this.friends.get(id)?.drop()
    this.friends.delete(id)
  }

  /** Finds worlds that are open to the local network, to announce them to friends. Only while a friend is connected. */
  private listenForGames() {
    if ([...this.friends.values()].some((friend) => friend.isConnected)) this.games.listen()
    else this.games.close()
  }

  private sendToAll(message: PeerMessage) {
    for (const friend of this.friends.values()) friend.send(message)
  }
}
