import type { GameProfileTextures } from '../accounts/UserProfile.ts'
import type { InstanceManifest } from '../instances/InstanceManifest.ts'

/** A server that helps two players find a way to each other, as browsers describe it. */
export interface IceServer {
  urls: string | string[]
  username?: string
  credential?: string
}

/** One end of the way between two players. */
export interface ConnectionCandidate {
  type: 'host' | 'srflx' | 'prflx' | 'relay'
  address: string
  port: number
}

/** The router of the local network. */
export interface NatDeviceInfo {
  friendlyName: string
  modelName: string
  modelURL: string
  manufacturer: string
  manufacturerURL: string
}

/** What a peer tells of its player. */
export interface PeerUserInfo {
  id: string
  name: string
  /** The address of the skin; empty for none. */
  avatar: string
  textures: GameProfileTextures
}

/** The connection to one other player. The three states have the values of the WebRTC standard. */
export interface PeerConnection {
  id: string
  /** Whether this side began. */
  initiator: boolean
  userInfo: PeerUserInfo
  /** The instance that the peer shares. The list of its files can be long: `PeerService.getSharedManifest` gives it to who shows it. */
  sharing?: Omit<InstanceManifest, 'files'>
  /** Stands for the other launcher, in this connection and in later ones; the host of its "peer:" addresses. */
  remoteId?: string
  iceServer?: IceServer
  triedIceServers: IceServer[]
  preferredIceServers: IceServer[]
  /** What the other side must enter to connect; empty until it is known. */
  localDescriptionSDP: string
  connectionState: string
  iceGatheringState: string
  signalingState: string
  selectedCandidate?: { local: ConnectionCandidate; remote: ConnectionCandidate }
  /** In milliseconds. */
  ping: number
}

/** A port of this machine and the game's protocol number behind it. */
export type ExposedPort = [port: number, protocol: number]

/** Why the player is in no group. `isToken`: what they entered connects them to one player. */
type GroupError = 'noService' | 'unreachable' | 'lost' | 'brokenOff' | 'isToken'

/** Everything about playing with others over a direct connection. */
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
  /** The servers that answered. */
  validIceServers: IceServer[] = []
  /** Milliseconds by the id of the server. */
  icsServersPings: Record<string, number> = {}
  /** The public addresses of this machine. */
  ips: string[] = []
  /** The region of each relay server by its id. */
  turnservers: Record<string, string> = {}
  /** The group that the player joined; empty for none. */
  group = ''
  groupState: 'closed' | 'connecting' | 'connected' | 'closing' = 'closed'
  groupError: GroupError | undefined = undefined
  natDeviceInfo: NatDeviceInfo | undefined = undefined
  natType = 'Unknown'
  exposedPorts: ExposedPort[] = []
  /** To the group, in milliseconds. */
  ping = 0
  /** When `ping` was measured, in milliseconds since 1970. */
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

  /** Moves on to another server. */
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

  /** Takes a server and counts it as tried at once. */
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
