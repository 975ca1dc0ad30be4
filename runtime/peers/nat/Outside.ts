import { createSocket } from 'node:dgram'
import { once } from 'node:events'
import type { IceServer } from 'node-datachannel'
import { PEER_RELAYS, STUN_SERVERS } from '../../network/services.ts'
import type { CommitPeerState } from '../processContract.ts'
import { findNat, type NatView } from './findNat.ts'
import { inTime } from './inTime.ts'
import { readRelays } from './relays.ts'
import { Router } from './Router.ts'
import { askStunServer, type Endpoint } from './stun.ts'

/** How long a new connection waits for the first look outside. */
const TIMEOUT = 2500

/** What lies between this machine and the internet, and how others find a way through it. */
export class Outside {
  private readonly router = new Router()
  private readonly relays = readRelays(PEER_RELAYS)
  private view?: Promise<NatView>
  /** Which relay servers connections may use: none, unless the player allows it. */
  relayChoice = { allowTurn: false, preferredTurn: '' }

  constructor(private readonly commit: CommitPeerState) {}

  /** Looks at everything anew, and tells the windows. */
  async look(): Promise<void> {
    const { commit } = this
    this.view = findNat(STUN_SERVERS)
    commit('turnserversSet', Object.fromEntries(this.relays.map(({ id, region }) => [id, region])))
    await Promise.all([
      this.view.then(({ type, ips, servers }) => {
        commit('natTypeSet', type)
        commit('ipsSet', ips)
        commit('validIceServerSet', servers.map(([server]) => ({ urls: `stun:${server}` })))
        for (const [server, ping] of servers) commit('iceServerPingSet', { server, ping })
      }),
      this.router.describe().then((device) => device && commit('natDeviceSet', device)),
      this.measureRelays(),
    ])
  }

  /** The servers that help a new connection: one that tells its outside address, as a dead one would tell none, and the relays. */
  async getIceServers(): Promise<(string | IceServer)[]> {
    const [nearest] = (await inTime(this.view, TIMEOUT))?.servers ?? []
    const { allowTurn, preferredTurn } = this.relayChoice
    const chosen = this.relays.find(({ id }) => id === preferredTurn)
    const relays = allowTurn ? (chosen ? [chosen] : this.relays) : []
    return [...(nearest ? [`stun:${nearest[0]}`] : []), ...relays.map(({ server }) => server)]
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

  private async measureRelays() {
    if (this.relays.length === 0) return
    const socket = createSocket('udp4')
    await once(socket.bind(0), 'listening')
    const measure = async (id: string) => {
      const answer = await askStunServer(socket, id)
      if (answer) this.commit('iceServerPingSet', { server: id, ping: answer.time })
    }
    await Promise.all(this.relays.map(({ id }) => measure(id)))
    socket.close()
  }
}
