import type { ServerInfoState } from '../state/ServerInfoState.ts'
import type { SharedState } from '../state/StateClass.ts'

/** Reads the game's server list, and lets instances share it. */
export interface InstanceServerInfoServiceMethods {
  isLinked(instancePath: string): Promise<boolean>
  link(instancePath: string): Promise<void>
  /** Gives the instance a server list of its own again, with the same servers. */
  unlink(instancePath: string): Promise<void>
  watch(instancePath: string): Promise<SharedState<ServerInfoState>>
}
