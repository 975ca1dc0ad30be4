import type { InstanceManifest } from '../instances/InstanceManifest.ts'
import type { PeerState } from '../state/PeerState.ts'
import type { SharedState } from '../state/StateClass.ts'

/** What the main process does for direct connections between players. */
export interface PeerServiceMethods {
  getPeerState(): Promise<SharedState<PeerState>>
  /** Offers an instance to the peers; without a manifest, it ends the offer. */
  shareInstance(options: { instancePath: string; manifest?: InstanceManifest }): Promise<void>
  /**
   * Lets peers reach a port of this machine.
   * @param protocol the game's protocol number behind the port
   */
  exposePort(port: number, protocol: number): Promise<void>
  unexposePort(port: number): Promise<void>
}
