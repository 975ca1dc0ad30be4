import type { ServerInfoState } from '../state/ServerInfoState.ts'
import type { SharedState } from '../state/StateClass.ts'

/** Lets instances share the game's list of servers. */
export interface InstanceServerInfoServiceMethods {
  isLinked(instancePath: string): Promise<boolean>
  link(instancePath: string): Promise<void>
  /** Leaves the instance a list of its own with the same servers. */
  unlink(instancePath: string): Promise<void>
  watch(instancePath: string): Promise<SharedState<ServerInfoState>>
}
