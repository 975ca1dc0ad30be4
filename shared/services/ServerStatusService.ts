import type { ServerStatus } from '../servers/ServerStatus.ts'

export interface ServerStatusServiceMethods {
  /**
   * Returns the status of a server. If the server cannot be reached, the description is the key of a text with the reason.
   * @param options `protocol` is the game's protocol version to use
   */
  pingServer(options: { host: string; port?: number; protocol?: number }): Promise<ServerStatus>
  getProtocolVersion(version: string): Promise<number | undefined>
  getAcceptMinecraftVersion(protocol: number): Promise<string[] | undefined>
}
