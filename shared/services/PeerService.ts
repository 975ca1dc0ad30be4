import type { GameProfileAndTexture } from '../accounts/UserProfile.ts'
import type { InstanceManifest } from '../instances/InstanceManifest.ts'
import type { PeerState } from '../state/PeerState.ts'
import type { SharedState } from '../state/StateClass.ts'

/** What carries connections: a library in a process of its own, or the browser of the window that connects players. */
export type PeerKernel = 'node-datachannel' | 'webrtc'

/** What the player chose for the connections to others. */
export interface PeerPreferences {
  /** For new connections. */
  kernel: PeerKernel
  /** Whether relay servers may be used. */
  allowTurn: boolean
  /** The relay server's id in `PeerState.turnservers`; empty for none. */
  preferredTurn: string
}

/** A token that the other player sent. Its text says whether it begins a connection or answers, whatever the type says. */
export interface RemoteDescription {
  description: string
  type: 'offer' | 'answer'
}

/** What the player's window does with the connections to others. What comes of it shows in the `PeerState`. */
export interface PeerConnector {
  /** Begins a connection and gives its id. Its token follows as `localDescriptionSDP`. */
  initiate(): Promise<string>
  /**
   * Takes the other side's token, with whatever blanks and line breaks a chat has put into it.
   * @returns the id of the connection that it belongs to. A token that begins a connection makes a new one,
   * whose `localDescriptionSDP` then answers it.
   */
  setRemoteDescription(remote: RemoteDescription): Promise<string>
  /** Ends a connection, or one that never came about. */
  drop(id: string): Promise<void>
  /** Looks again at the router, the public addresses and the kind of NAT. */
  refreshNat(): Promise<void>
  /** Tells the others who plays here. They get the player's id, name and pictures, and nothing else of it. */
  setUserInfo(info: GameProfileAndTexture & { avatar: string }): Promise<void>
  /** @param id empty for a new group, whose id the `PeerState` then tells. What fails is in its `groupError`. */
  joinGroup(id: string): Promise<void>
  leaveGroup(): Promise<void>
  /** @returns the kernels that there are: not every machine has a program of the library */
  setPreferences(preferences: PeerPreferences): Promise<PeerKernel[]>
}

/** What the main process does for direct connections between players. */
export interface PeerServiceMethods extends PeerConnector {
  getPeerState(): Promise<SharedState<PeerState>>
  /** Offers an instance to the peers; without a manifest, it ends the offer. */
  shareInstance(options: { instancePath: string; manifest?: InstanceManifest }): Promise<void>
  /**
   * What the player at the other end of a connection shares, with all of its files.
   * @returns the JSON of an `InstanceManifest`, packed by gzip; nothing when they share nothing any more
   */
  getSharedManifest(id: string): Promise<Uint8Array<ArrayBuffer> | undefined>
  /**
   * Lets peers reach a port of this machine.
   * @param protocol the game's protocol number behind the port; 0 for what is no game
   */
  exposePort(port: number, protocol: number): Promise<void>
  unexposePort(port: number): Promise<void>
}

/** A friend's game or forwarded port, which this machine's programs reach as if it were here. */
export interface PeerPort {
  /** The port that is open on this side. */
  port: number
  /** The id of the connection that it came through. */
  session: string
}

export interface PeerServiceEvents {
  /** Told every 1.5 seconds for as long as the port is open. */
  lan: [port: PeerPort]
}
