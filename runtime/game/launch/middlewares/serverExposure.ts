import type { InstanceOptionsServiceMethods } from '#shared/services/InstanceOptionsService'
import type { PeerServiceMethods } from '#shared/services/PeerService'
import { protocolToMinecraft } from '#shared/versions/protocolVersions'
import type { LaunchMiddleware, LaunchPayload } from '../LaunchMiddleware.ts'

/** Of a server whose settings name none. */
const SERVER_PORT = 25565
/** Of the newest version in the table, for all that came later. */
const LATEST_PROTOCOL = 765

/**
 * Lets peers join a server for as long as it runs.
 * @param getPeers gives nothing while nobody uses the multiplayer view
 * @param getProperties what the server of an instance is set to
 */
export function createServerExposure(
  getPeers: () => Promise<Pick<PeerServiceMethods, 'exposePort' | 'unexposePort'> | undefined>,
  getProperties: InstanceOptionsServiceMethods['getServerProperties'],
): LaunchMiddleware {
  const exposedPorts = new WeakMap<LaunchPayload, number>()
  async function unexpose(payload: LaunchPayload) {
    const port = exposedPorts.get(payload)
    if (port) await (await getPeers())?.unexposePort(port)
  }
  return {
    name: 'expose-server',
    async onBeforeLaunch({ gameDirectory }, payload) {
      if (payload.side !== 'server') return
      const port = Number((await getProperties(gameDirectory))['server-port']) || SERVER_PORT
      exposedPorts.set(payload, port)
      await (await getPeers())?.exposePort(port, findProtocol(payload.version.minecraftVersion))
    },
    onLaunchFailure: unexpose,
    onAfterLaunch: (_exit, payload) => unexpose(payload),
  }
}

function findProtocol(minecraftVersion: string): number {
  const entry = Object.entries(protocolToMinecraft).find(([, versions]) => versions?.includes(minecraftVersion))
  return entry ? Number(entry[0]) : LATEST_PROTOCOL
}
