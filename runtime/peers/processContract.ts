import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { InstanceManifest } from '#shared/instances/InstanceManifest'
import type { PeerConnector, PeerPort } from '#shared/services/PeerService'
import type { ExposedPort, PeerState } from '#shared/state/PeerState'
import type { NetworkSettings } from '../network/NetworkAgent.ts'
import type { KnownFiles } from './files/getSharedNow.ts'

/** What the process with the connections is asked to do. */
export interface PeerProcessCalls extends PeerConnector {
  /** Tells which ports of this machine the peers may reach: all of them, each time. */
  setExposedPorts(ports: ExposedPort[]): void
  /** Offers an instance to the peers; without a manifest, it ends the offer. */
  shareInstance(share: SharedInstance): Promise<void>
  /** The JSON of what the friend of this connection shares, packed by gzip; nothing when they share nothing. */
  getSharedManifest(id: string): Promise<Uint8Array<ArrayBuffer> | undefined>
  /** Which files of a friend have changed; nothing when not all of them are shared any more, or one may not change. */
  findChangedFiles(known: KnownFiles): Promise<InstanceFile[] | undefined>
}

export interface SharedInstance {
  instancePath: string
  manifest?: InstanceManifest
}

/** What the process needs to know before it does anything. */
interface MultiplayerStart {
  appDataPath: string
  /** The game data folder. */
  resourcePath: string
  /** Stands for this launcher, and for no copy of it. */
  sessionId: string
}

type PeerMutation = (typeof PeerState.mutations)[number]

/** Runs a mutation of the shared `PeerState`. */
export type CommitPeerState = <Name extends PeerMutation>(name: Name, payload: Parameters<PeerState[Name]>[0]) => void

/** What the process asks of the main process, and tells it. */
export interface PeerHostCalls {
  'multiplayer-init'(): Promise<MultiplayerStart>
  /** The port of the server that has the files of the peers. */
  'multiplayer-port'(port: number): void
  /** Asks the browser of the window that connects players to come to an address, to carry connections. */
  'multiplayer-browser'(address: string): void
  commit: CommitPeerState
  /** How this machine reaches the internet by now. */
  getNetwork(): Promise<Pick<NetworkSettings, 'proxy' | 'proxyExceptions'>>
  lan(port: PeerPort): void
  log(message: string): void
}
