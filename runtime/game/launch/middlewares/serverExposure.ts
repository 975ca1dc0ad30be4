/*
 * Announces the ports of running game servers to the peer service and withdraws them when the
 * servers end. A server launched here goes through the middleware: the port is noted before the
 * launch and taken back after a failure or an exit. Servers that already run are handled by a
 * separate function, which listens for exit events instead. Both ways share the lookup of port and
 * protocol.
 */
import type { EventEmitter } from 'node:events'
import { SERVER_PORT } from '#shared/servers/serverPort'
import type { InstanceOptionsServiceMethods } from '#shared/services/InstanceOptionsService'
import type { GameExit, GameProcess } from '#shared/services/LaunchService'
import type { PeerServiceMethods } from '#shared/services/PeerService'
import { protocolToMinecraft } from '#shared/versions/protocolVersions'
import type { VersionService } from '../../versions/VersionService.ts'
import type { LaunchMiddleware, LaunchPayload } from '../LaunchMiddleware.ts'
import type { LaunchService } from '../LaunchService.ts'

/** Network protocol of the newest game version in the table. Used for all later versions. */
const LATEST_PROTOCOL = 765

type Peers = Pick<PeerServiceMethods, 'exposePort' | 'unexposePort'>
type GetProperties = InstanceOptionsServiceMethods['getServerProperties']

/**
 * Lets friends join a server while it is running.
 * @param getPeers returns undefined while the multiplayer page has not been used
 * @param getProperties reads the server.properties of an instance
 */
export function createServerExposure(getPeers: () => Promise<Peers | undefined>, getProperties: GetProperties): LaunchMiddleware {
  // Keyed by the payload object itself, so the later hooks must receive the same object as
  // onBeforeLaunch.
  const exposedPorts = new WeakMap<LaunchPayload, number>()
  async function unexpose(payload: LaunchPayload) {
    const port = exposedPorts.get(payload)
    // Clients have no entry here, so nothing happens for them.
    if (port) await (await getPeers())?.unexposePort(port)
  }
  return {
    name: 'expose-server',
    async onBeforeLaunch({ gameDirectory }, payload) {
      if (payload.side !== 'server') return
      const port = await findPort(gameDirectory, getProperties)
      // Noted before the port is exposed, so that a launch that fails from here on can still
      // withdraw it.
      exposedPorts.set(payload, port)
      await (await getPeers())?.exposePort(port, findProtocol(payload.version.minecraftVersion))
    },
    onLaunchFailure: unexpose,
    onAfterLaunch: (_exit, payload) => unexpose(payload),
  }
}

/** Lets friends also join servers that an earlier launcher has started. */
export async function exposeRunningServers(
  launch: Pick<LaunchService, 'getGameProcesses'> & EventEmitter,
  versions: Pick<VersionService, 'resolveServerVersion'>,
  getPeers: () => Promise<Peers>,
  getProperties: GetProperties,
) {
  const servers = (await launch.getGameProcesses()).filter(({ side }) => side === 'server')
  const expose = async ({ pid, options }: GameProcess) => {
    const port = await findPort(options.gameDirectory, getProperties)
    const { minecraftVersion } = await versions.resolveServerVersion(options.version)
    const peers = await getPeers()
    // The event comes for other games too, hence the comparison of pid. Listening starts before
    // exposePort is awaited, so an exit during that wait is noticed.
    launch.on('minecraft-exit', (exit: GameExit) => exit.pid === pid && peers.unexposePort(port))
    await peers.exposePort(port, findProtocol(minecraftVersion))
  }
  await Promise.all(servers.map(expose))
}

/**
 * Number turns a missing or non-numeric entry into NaN, which like 0 falls back to SERVER_PORT,
 * while "25570" gives 25570.
 */
const findPort = async (gameDirectory: string, getProperties: GetProperties) => Number((await getProperties(gameDirectory))['server-port']) || SERVER_PORT

function findProtocol(minecraftVersion: string): number {
  // The table maps a protocol number to its game versions. Its keys are strings, hence the
  // conversion below.
  const entry = Object.entries(protocolToMinecraft).find(([, versions]) => versions?.includes(minecraftVersion))
  return entry ? Number(entry[0]) : LATEST_PROTOCOL
}
