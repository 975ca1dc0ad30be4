import type { PeerServiceMethods } from '#shared/services/PeerService'
import { protocolToMinecraft } from '#shared/versions/protocolVersions'
import type { LaunchMiddleware } from '../LaunchMiddleware.ts'

const SERVER_PORT = 25565
/** Of the newest version in the table, for all that came later. */
const LATEST_PROTOCOL = 765

/**
 * Lets peers join a server for as long as it runs.
 * @param getPeers gives nothing while nobody uses the multiplayer view
 */
export function createServerExposure(
  getPeers: () => Promise<Pick<PeerServiceMethods, 'exposePort' | 'unexposePort'> | undefined>,
): LaunchMiddleware {
  return {
    name: 'expose-server',
    async onBeforeLaunch(_request, { side, version }) {
      if (side === 'server') await (await getPeers())?.exposePort(SERVER_PORT, findProtocol(version.minecraftVersion))
    },
    async onAfterLaunch(_exit, { side }) {
      if (side === 'server') await (await getPeers())?.unexposePort(SERVER_PORT)
    },
  }
}

function findProtocol(minecraftVersion: string): number {
  const entry = Object.entries(protocolToMinecraft).find(([, versions]) => versions?.includes(minecraftVersion))
  return entry ? Number(entry[0]) : LATEST_PROTOCOL
}
