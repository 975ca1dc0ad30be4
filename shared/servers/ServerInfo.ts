import type { ServerStatus } from './ServerStatus.ts'

/** An entry of the game's server list. */
export interface ServerInfo {
  /** Whether the player accepts the server's resource pack: 0 no, 1 yes. */
  acceptTextures?: number
  icon?: string
  ip: string
  name: string
}

export interface ServerInfoWithStatus extends ServerInfo {
  status: ServerStatus
}
