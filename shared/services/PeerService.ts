import type { GameProfileAndTexture } from '../accounts/UserProfile.ts'
import type { InstanceManifest } from '../instances/InstanceManifest.ts'
import type { PeerState } from '../state/PeerState.ts'
import type { SharedState } from '../state/StateClass.ts'

/** The WebRTC implementation: a native library in a process of its own, or the browser of the multiplayer window. */
export type PeerKernel = 'node-datachannel' | 'webrtc'

export interface PeerPreferences {
  /** WebRTC implementation for new connections. Existing ones keep theirs. */
  kernel: PeerKernel
  /** Whether TURN (relay) servers may be used. */
  allowTurn: boolean
  /** Id of a relay server in `PeerState.turnservers`. Empty: no preference. */
  preferredTurn: string
}

/** A token that the other player sent. `type` is ignored, as the token itself tells whether it is an offer or an answer. */
export interface RemoteDescription {
  description: string
  type: 'offer' | 'answer'
}

/** Connections to other players. The methods' results appear in the `PeerState`. */
export interface PeerConnector {
  /** Starts a connection and returns its id. The token for the other player follows as `localDescriptionSDP`. */
  initiate(): Promise<string>
  /**
   * Accepts the other player's token. Spaces and line breaks that a chat added are ignored.
   * @returns the id of the token's connection. An offer creates a new connection, whose `localDescriptionSDP` is then the answer
   */
  setRemoteDescription(remote: RemoteDescription): Promise<string>
  /** Closes a connection, or stops connecting. */
  drop(id: string): Promise<void>
  /** Detects the router, the public addresses and the NAT type again. */
  refreshNat(): Promise<void>
  /** Sets the profile that other players see. Only its id, name and textures are sent. */
  setUserInfo(info: GameProfileAndTexture & { avatar: string }): Promise<void>
  /**
   * Joins a group of players. Errors appear in `groupError`.
   * @param id empty to create a group, whose id then appears in the `PeerState`
   */
  joinGroup(id: string): Promise<void>
  leaveGroup(): Promise<void>
  /**
   * Sets how players are connected.
   * @returns the available WebRTC implementations, as the native library does not exist for every machine
   */
  setPreferences(preferences: PeerPreferences): Promise<PeerKernel[]>
}

/** Direct connections between players. */
export interface PeerServiceMethods extends PeerConnector {
  getPeerState(): Promise<SharedState<PeerState>>
  /** Shares an instance with connected players. Without a manifest, sharing stops. */
  shareInstance(options: { instancePath: string; manifest?: InstanceManifest }): Promise<void>
  /**
   * Gets the manifest of the instance that a connected player shares.
   * @returns JSON of an `InstanceManifest`, compressed with gzip; undefined if the player no longer shares an instance
   */
  getSharedManifest(id: string): Promise<Uint8Array<ArrayBuffer> | undefined>
  /**
   * Lets connected players access a port of this machine.
   * @param protocol protocol version of the game behind the port; 0 for other programs
   */
  exposePort(port: number, protocol: number): Promise<void>
  unexposePort(port: number): Promise<void>
}

/** A port of a connected player, to which programs on this machine can connect through a local port. */
export interface PeerPort {
  /** Number of the local port. */
  port: number
  /** Id of the connection to the player. */
  session: string
}

export interface PeerServiceEvents {
  /** A connected player's port can be reached through a local port. Sent every 1.5 seconds while the port is open. */
  lan: [port: PeerPort]
}
