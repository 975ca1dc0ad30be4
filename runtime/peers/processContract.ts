import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { InstanceManifest } from '#shared/instances/InstanceManifest'
import type { PeerConnector, PeerPort } from '#shared/services/PeerService'
import type { ExposedPort, PeerState } from '#shared/state/PeerState'
import type { NetworkSettings } from '../network/NetworkAgent.ts'
import type { KnownFiles } from './files/getSharedNow.ts'

/** Calls from the main process to the process with the connections. */
export interface PeerProcessCalls extends PeerConnector {
  /** Sets the ports of this machine that friends may reach. */
  setExposedPorts(ports: ExposedPort[]): void
  /** Shares an instance with friends. Without a manifest, it ends the sharing. */
  shareInstance(share: SharedInstance): Promise<void>
  /** Returns the manifest that a friend shares on this connection, as gzipped JSON; undefined if there is none. */
  getSharedManifest(id: string): Promise<Uint8Array<ArrayBuffer> | undefined>
  /** Returns the files that a friend has changed; undefined if one is no longer shared, or one that may contain code has changed. */
  findChangedFiles(known: KnownFiles): Promise<InstanceFile[] | undefined>
}

export interface SharedInstance {
  instancePath: string
  manifest?: InstanceManifest
}

/** What the process with the connections has to know when it starts. */
interface MultiplayerStart {
  appDataPath: string
  /** Path of the game data folder. */
  resourcePath: string
  /** Identifies this launcher. A copy of its folder gets another id. */
  sessionId: string
}

type PeerMutation = (typeof PeerState.mutations)[number]

export type CommitPeerState = <Name extends PeerMutation>(name: Name, payload: Parameters<PeerState[Name]>[0]) => void

/** Calls from the process with the connections to the main process. */
export interface PeerHostCalls {
  'multiplayer-init'(): Promise<MultiplayerStart>
  /** Port of the local server from which downloads get friends' files. */
  'multiplayer-port'(port: number): void
  /** Asks the browser of the multiplayer window to connect to this WebSocket address, to carry connections to friends. */
  'multiplayer-browser'(address: string): void
  commit: CommitPeerState
  /** The current proxy settings. */
  getNetwork(): Promise<Pick<NetworkSettings, 'proxy' | 'proxyExceptions'>>
  lan(port: PeerPort): void
  log(message: string): void
}
