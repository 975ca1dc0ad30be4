import type { ServerStatus } from '../servers/ServerStatus.ts'

/** Asks game servers how they are. */
export interface ServerStatusServiceMethods {
  /**
   * Never fails: a server that cannot be reached has a status too, whose description is the key of a message.
   * @param options `protocol` is the number of the game's protocol to speak
   */
  pingServer(options: { host: string; port?: number; protocol?: number }): Promise<ServerStatus>
  /** The protocol that a version of the game speaks. */
  getProtocolVersion(version: string): Promise<number | undefined>
  /** The versions of the game that speak a protocol. */
  getAcceptMinecraftVersion(protocol: number): Promise<string[] | undefined>
}
