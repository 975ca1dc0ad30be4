import type { IceServer } from 'node-datachannel'
import { PEER_RELAYS, STUN_SERVERS } from '../../network/services.ts'
import type { CommitPeerState } from '../processContract.ts'
import { findNatType } from './findNatType.ts'
import { inTime } from './inTime.ts'
import { readRelays, type RelayServer } from './relays.ts'
import { Router } from './Router.ts'
import { askStunServers, type Endpoint, type StunServer } from './stun.ts'

/** Timeout for the first answers of the STUN servers, in ms. New connections wait for them. */
const TIMEOUT = 2500
/** Maximum number of relays for a connection to a friend. From more, the WebRTC library would choose at random. */
const MAX_RELAYS = 2

/** The router, and the servers that help friends to reach this machine. */
export class Outside {
  private readonly router = new Router()
  private readonly relays = readRelays(PEER_RELAYS)
  private servers?: Promise<StunServer[]>
  /** Which relays connections to friends may use. None, unless the user allows it. */
  relayChoice = { allowTurn: false, preferredTurn: '' }

  constructor(private readonly commit: CommitPeerState) {}

  /** Asks the router, the STUN servers and the relays, and updates the shared state. */
  async look(): Promise<void> {
    const { commit } = this
    const asked = (this.servers = askStunServers(STUN_SERVERS))
    commit('turnserversSet', Object.fromEntries(this.relays.map(({ id, region }) => [id, region])))
    await Promise.all([
      asked.then(async (servers) => {
        const type = await findNatType(servers)
        // If this method was called again meanwhile, only the later result counts.
        if (asked !== this.servers) return
        commit('natTypeSet', type)
        commit('ipsSet', [...new Set(servers.map(({ mapped }) => mapped.address))])
        commit(
          'validIceServerSet',
          servers.map(({ server }) => ({ urls: `stun:${server}` })),
        )
        for (const { server, time } of servers) commit('iceServerPingSet', { server, ping: time })
      }),
      this.router.describe().then((device) => commit('natDeviceSet', device)),
      this.measureRelays(),
    ])
  }

  /**
   * Returns a server that tells this machine's outside address, and relays. Only those that answer, because a dead one would delay
   * the connection by half a minute.
   */
  async getIceServers(): Promise<(string | IceServer)[]> {
    const [nearest, relays] = await Promise.all([this.findNearest(), this.chooseRelays()])
    // Relays only let in players whose outside address is known. If no other server tells it, a relay does.
    const teller = nearest ?? (relays[0] && `${relays[0].hostname}:${relays[0].port}`)
    return [...(teller ? [`stun:${teller}`] : []), ...relays]
  }

  openPort(port: number): Promise<Endpoint | undefined> {
    return this.router.open(port)
  }

  async closePort(port: number) {
    await this.router.close(port)
  }

  async end() {
    await this.router.end()
  }

  private async findNearest(): Promise<string | undefined> {
    // If no server answered the last time, the network may be back by now.
    if ((await inTime(this.servers, TIMEOUT))?.length === 0) void this.look()
    return (await inTime(this.servers, TIMEOUT))?.[0]?.server
  }

  private async chooseRelays(): Promise<IceServer[]> {
    const { allowTurn, preferredTurn } = this.relayChoice
    const answering = allowTurn ? await this.measureRelays() : []
    const preferred = answering.find(({ id }) => id === preferredTurn)
    return (preferred ? [preferred] : answering.slice(0, MAX_RELAYS)).map(({ server }) => server)
  }

  /** Returns the relays that answer, the fastest first. */
  private async measureRelays(): Promise<RelayServer[]> {
    const { relays, commit } = this
    const answers = await askStunServers(relays.map(({ id }) => id))
    for (const { server, time } of answers) commit('iceServerPingSet', { server, ping: time })
    return answers.map(({ server }) => relays.find(({ id }) => id === server)!)
  }
}
