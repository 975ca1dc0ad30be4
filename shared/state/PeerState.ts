import type { GameProfileTextures } from '../accounts/UserProfile.ts'
import type { InstanceManifest } from '../instances/InstanceManifest.ts'

/** A STUN or TURN server, which helps two players to connect, in the format of WebRTC. */
export interface IceServer {
  urls: string | string[]
  username?: string
  credential?: string
}

/** One end of a connection between two players. */
export interface ConnectionCandidate {
  type: 'host' | 'srflx' | 'prflx' | 'relay'
  address: string
  port: number
}

/** Description of the local network's router. */
export interface NatDeviceInfo {
  friendlyName: string
  modelName: string
  modelURL: string
  manufacturer: string
  manufacturerURL: string
}

/** Profile that a connected player sends. */
export interface PeerUserInfo {
  id: string
  name: string
  /** URL of the player's skin. Empty: none. */
  avatar: string
  textures: GameProfileTextures
}

/** Connection to another player. The three states have the values of the WebRTC standard. */
export interface PeerConnection {
  id: string
  /** Whether this launcher started the connection, and not the other player's. */
  initiator: boolean
  userInfo: PeerUserInfo
  /** The instance that the other player shares. Its list of files can be long, so pages get it from `PeerService.getSharedManifest`. */
  sharing?: Omit<InstanceManifest, 'files'>
  /** Id of the other player's launcher, which is the same in later connections. It is the host name in "peer:" URLs. */
  remoteId?: string
  iceServer?: IceServer
  triedIceServers: IceServer[]
  preferredIceServers: IceServer[]
  /** Token that the other player needs to connect. Empty until it is ready. */
  localDescriptionSDP: string
  connectionState: string
  iceGatheringState: string
  signalingState: string
  selectedCandidate?: { local: ConnectionCandidate; remote: ConnectionCandidate }
  /** Response time of the other player's launcher, in ms. */
  ping: number
}

/** A port of this machine, and the protocol version of the game behind it. */
export type ExposedPort = [port: number, protocol: number]

/** Reason why the user is in no group. `isToken`: the entered text is a token for a connection to one player, not a group. */
type GroupError = 'noService' | 'unreachable' | 'lost' | 'brokenOff' | 'isToken'

export class PeerState {
  static readonly stateName = 'PeerState'
  static readonly mutations = [
    'pingSet',
    'natDeviceSet',
    'natTypeSet',
    'groupSet',
    'groupStateSet',
    'groupErrorSet',
    'connectionClear',
    'connectionUserInfo',
    'connectionShareManifest',
    'connectionRemoteSet',
    'connectionAdd',
    'connectionDrop',
    'connectionIceServerSet',
    'connectionLocalDescription',
    'connectionStateChange',
    'connectionSelectedCandidate',
    'connectionPing',
    'connectionPreferredIceServers',
    'iceGatheringStateChange',
    'signalingStateChange',
    'connectionIceServersSet',
    'validIceServerSet',
    'iceServerPingSet',
    'ipsSet',
    'turnserversSet',
    'exposedPortsSet',
  ] as const

  connections: PeerConnection[] = []
  /** STUN servers that responded. */
  validIceServers: IceServer[] = []
  /** Response times of the STUN and TURN servers in ms, by the id of the server. */
  icsServersPings: Record<string, number> = {}
  /** Public addresses of this machine. */
  ips: string[] = []
  /** Regions of the relay servers, by the id of the server. */
  turnservers: Record<string, string> = {}
  /** Id of the group that the user joined. Empty: none. */
  group = ''
  groupState: 'closed' | 'connecting' | 'connected' | 'closing' = 'closed'
  groupError: GroupError | undefined = undefined
  natDeviceInfo: NatDeviceInfo | undefined = undefined
  natType = 'Unknown'
  exposedPorts: ExposedPort[] = []
  /** Response time of the group's server, in ms. */
  ping = 0
  /** Time at which `ping` was measured, in ms since 1970. */
  timestamp = 0

  pingSet({ ping, timestamp }: { ping: number; timestamp: number }) {
    this.ping = ping
    this.timestamp = timestamp
  }

  natDeviceSet(device: NatDeviceInfo | undefined) {
    this.natDeviceInfo = device
  }

  natTypeSet(natType: string) {
    this.natType = natType
  }

  groupSet({ group, state }: { group: string; state: PeerState['groupState'] }) {
    this.group = group
    this.groupState = state
  }

  groupStateSet(state: PeerState['groupState']) {
    this.groupState = state
  }

  groupErrorSet(error: GroupError | undefined) {
    this.groupError = error
  }

  connectionClear(_payload?: undefined) {
    this.connections = []
  }

  connectionUserInfo({ id, info }: { id: string; info: PeerUserInfo }) {
    update(this, id, { userInfo: info })
  }

  connectionShareManifest({ id, manifest }: { id: string; manifest: PeerConnection['sharing'] }) {
    update(this, id, { sharing: manifest })
  }

  connectionRemoteSet({ id, remoteId }: { id: string; remoteId: string }) {
    update(this, id, { remoteId })
  }

  connectionAdd(connection: PeerConnection) {
    if (!find(this, connection.id)) this.connections.push(connection)
  }

  connectionDrop(id: string) {
    this.connections = this.connections.filter((connection) => connection.id !== id)
  }

  /** Sets the STUN or TURN server that a connection uses. The previous one counts as tried. */
  connectionIceServerSet({ id, iceServer }: { id: string; iceServer: IceServer }) {
    const connection = find(this, id)
    if (!connection) return
    if (connection.iceServer) connection.triedIceServers.push(connection.iceServer)
    connection.iceServer = iceServer
  }

  connectionLocalDescription({ id, description }: { id: string; description: string }) {
    update(this, id, { localDescriptionSDP: description })
  }

  connectionStateChange({ id, connectionState }: { id: string; connectionState: string }) {
    update(this, id, { connectionState })
  }

  connectionSelectedCandidate({ id, local, remote }: { id: string; local: ConnectionCandidate; remote: ConnectionCandidate }) {
    update(this, id, { selectedCandidate: { local, remote } })
  }

  connectionPing({ id, ping }: { id: string; ping: number }) {
    update(this, id, { ping })
  }

  connectionPreferredIceServers({ id, servers }: { id: string; servers: IceServer[] }) {
    update(this, id, { preferredIceServers: servers })
  }

  iceGatheringStateChange({ id, iceGatheringState }: { id: string; iceGatheringState: string }) {
    update(this, id, { iceGatheringState })
  }

  signalingStateChange({ id, signalingState }: { id: string; signalingState: string }) {
    update(this, id, { signalingState })
  }

  /** Sets the STUN or TURN server that a connection uses, which counts as tried at once. */
  connectionIceServersSet({ id, iceServer }: { id: string; iceServer: IceServer }) {
    const connection = find(this, id)
    if (!connection) return
    connection.iceServer = iceServer
    connection.triedIceServers = [...connection.triedIceServers, iceServer]
  }

  validIceServerSet(servers: IceServer[]) {
    this.validIceServers = servers
  }

  iceServerPingSet({ server, ping }: { server: string; ping: number }) {
    this.icsServersPings = { ...this.icsServersPings, [server]: ping }
  }

  ipsSet(ips: string[]) {
    this.ips = ips
  }

  turnserversSet(servers: Record<string, string>) {
    this.turnservers = servers
  }

  exposedPortsSet(ports: ExposedPort[]) {
    this.exposedPorts = ports
  }
}

function find(state: PeerState, id: string) {
  return state.connections.find((connection) => connection.id === id)
}

function update(state: PeerState, id: string, change: Partial<PeerConnection>) {
  const connection = find(state, id)
  if (connection) Object.assign(connection, change)
}
