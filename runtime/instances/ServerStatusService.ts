/*
 * Asks game servers for their status and translates between protocol numbers and Minecraft
 * versions. A failed ping does not reject: it becomes a failure status that carries a text key for
 * the user. The version lookup is the reverse of the shared protocol table and is filled by the
 * callback given to the base class.
 */
import { createFailureServerStatus, type ServerStatus } from '#shared/servers/ServerStatus'
import { ServerStatusServiceKey } from '#shared/services/keys'
import { SERVER_PORT } from '#shared/servers/serverPort'
import type { ServerStatusServiceMethods } from '#shared/services/ServerStatusService'
import { protocolToMinecraft } from '#shared/versions/protocolVersions'
import type { LauncherApp } from '../core/LauncherApp.ts'
import { Inject } from '../core/registry/Inject.ts'
import { LauncherAppKey } from '../core/registry/keys.ts'
import { AbstractService } from '../core/services/AbstractService.ts'
import { ExposeServiceKey } from '../core/services/ExposeServiceKey.ts'
import { isSystemError } from '../files/presence.ts'
import { queryStatus } from '../formats/servers/queryStatus.ts'

@ExposeServiceKey(ServerStatusServiceKey)
export class ServerStatusService extends AbstractService implements ServerStatusServiceMethods {
  readonly protocolToVersions = protocolToMinecraft
  readonly versionToProtocols = new Map<string, number>()

  constructor(@Inject(LauncherAppKey) app: LauncherApp) {
    super(app, async () => {
      // Object keys are strings, so the protocol is turned back into a number before it is stored.
      for (const [protocol, versions] of Object.entries(this.protocolToVersions)) {
        for (const version of versions!) this.versionToProtocols.set(version, Number(protocol))
      }
    })
  }

  async pingServer({ host, port = SERVER_PORT, protocol }: { host: string; port?: number; protocol?: number }): Promise<ServerStatus> {
    this.log(`Ping server ${host}:${port} with protocol: ${protocol}`)
    try {
      // The `await` matters: without it, a rejected query would bypass the `catch` and reach the
      // caller.
      return await queryStatus({ host, port }, { protocol })
    } catch (error) {
      return createFailureServerStatus(getFailureMessage(error))
    }
  }

  async getProtocolVersion(version: string) {
    return this.versionToProtocols.get(version)
  }

  async getAcceptMinecraftVersion(protocol: number) {
    // Returns a copy, so callers cannot change the shared table, or undefined for an unknown
    // protocol.
    return this.protocolToVersions[protocol]?.slice()
  }
}

/** Key of the text that tells the user why the status of a server is missing. */
function getFailureMessage(error: unknown): string {
  const isLate = isSystemError(error, 'ETIMEOUT') || (error as Error).message === 'Connection timeout.'
  if (isLate) return 'serverStatus.timeout'
  // Failed name lookups count as a missing host. Whatever remains, such as ECONNREFUSED, is
  // reported as refused.
  return isSystemError(error, 'ENOTFOUND', 'EAI_AGAIN') ? 'serverStatus.nohost' : 'serverStatus.refuse'
}
