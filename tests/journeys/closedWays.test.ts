/*
 * Runs the built peer process for several players inside virtual networks, and checks that they
 * reach each other through different kinds of routers. Each player pairs a child process with a
 * local state: calls go out over a line, and the process answers with mutations that are applied
 * to that state. The tests change the routers, make calls, and wait until the states show the
 * result. Alice and Bob are shared by several tests and keep their old connections, so the order
 * of the tests matters.
 */
import type { ChildProcess } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import type { PeerHostCalls, PeerProcessCalls } from '#runtime/peers/processContract'
import { ProcessLine } from '#runtime/peers/ProcessLine'
import { PeerState } from '#shared/state/PeerState'
import { Homes, RELAY, type RouterKind } from '../world/homes/Homes.ts'

/**
 * It comes first in the list of relays and is later also the preferred one, so a connection has to
 * get past it.
 */
const DEAD_RELAY = '9.0.0.99:3478'
const ROOT = join(import.meta.dirname, '../..')
const PROGRAM = join(ROOT, 'dist/main/workers/peerProcess.js')

// Only the launcher's process for connections to players runs in these virtual networks, not the whole launcher.
const homes = await Homes.start().catch((error: Error) => console.warn(`Skipped: players behind routers. ${error.message}`))
// If the networks cannot be set up, the warning returns undefined. Then there is nothing to close,
// and the whole suite below is skipped.
afterAll(() => homes?.close())

interface Player {
  name: string
  process: ChildProcess
  line: ProcessLine<PeerProcessCalls>
  state: PeerState
}

/**
 * Starts the process in the network of the given place, and resolves once it has taken the
 * player's name.
 */
async function startPlayer(place: 'home11' | 'home12' | 'internet', name: string): Promise<Player> {
  const state = new PeerState()
  const env = { PEER_RELAYS: `turn://player:password@${DEAD_RELAY},${RELAY}`, PEER_GROUP_SERVICE: 'ws://9.0.0.1:8080' }
  // The fourth channel, "ipc", carries the calls in both directions. Output of the process goes
  // straight to the test's own output.
  const process_ = homes!.enter(place, [process.execPath, PROGRAM], { stdio: ['ignore', 'inherit', 'inherit', 'ipc'], serialization: 'advanced', env })
  const host: PeerHostCalls = {
    'multiplayer-init': async () => ({ appDataPath: '', resourcePath: '', sessionId: name }),
    'multiplayer-port': () => {},
    'multiplayer-browser': () => {},
    // The process names a mutation and this runs the method of that name on the local state. The
    // tests see what the process does only through this.
    commit: (mutation, payload) => (state[mutation] as (payload: unknown) => void)(payload),
    getNetwork: async () => ({ proxy: '' }),
    lan: () => {},
    log: console.log,
  }
  const line = new ProcessLine<PeerProcessCalls>(process_, host)
  // connect() recognises the other player by this name, so it has to be set before any connection.
  await line.call('setUserInfo', { id: name, name, avatar: '', textures: { SKIN: { url: '' } } })
  return { name, process: process_, line, state }
}

/** Ends a player's process like when the launcher is killed. The process closes its ports on the router first. */
async function end({ process }: Player) {
  process.disconnect()
  await once(process, 'exit')
}

/** Connects two players. Returns the types of both ends of the connection. */
async function connect(first: Player, second: Player) {
  // The description is handed over by hand and only once, so it must already hold all candidates.
  // That is why this waits until gathering is complete.
  const getToken = ({ state }: Player) =>
    vi.waitFor(() => {
      expect(state.connections.at(-1)).toMatchObject({ iceGatheringState: 'complete' })
      return state.connections.at(-1)!.localDescriptionSDP
    }, 10_000)
  await first.line.call('initiate')
  await second.line.call('setRemoteDescription', { type: 'answer', description: await getToken(first) })
  await first.line.call('setRemoteDescription', { type: 'answer', description: await getToken(second) })
  // While the name or the selected candidate is still missing, the callback throws and vi.waitFor
  // tries again, for up to 20 s.
  return vi.waitFor(() => {
    const { userInfo, selectedCandidate } = first.state.connections.at(-1)!
    expect(userInfo.name).toBe(second.name)
    return [selectedCandidate!.local.type, selectedCandidate!.remote.type]
  }, 20_000)
}

describe.skipIf(!homes)('players behind routers', () => {
  let alice: Player
  let bob: Player
  // With one argument both routers become the same kind. Router 11 is Alice's and router 12 is
  // Bob's.
  const setRouters = (one: RouterKind, other = one) => Promise.all([homes!.setRouter(11, one), homes!.setRouter(12, other)])
  beforeAll(async () => {
    const groups = [process.execPath, join(ROOT, 'scripts/run.mjs'), join(ROOT, 'tests/world/homes/groups.ts')]
    // The first output of the group service is taken as the sign that it runs, so the players
    // start after it.
    await once(homes!.enter('internet', groups, { stdio: ['ignore', 'pipe', 'inherit'] }).stdout!, 'data')
    ;[alice, bob] = await Promise.all([startPlayer('home11', 'Alice'), startPlayer('home12', 'Bob')])
  })

  test('learn of what kind their routers are', async () => {
    const carol = await startPlayer('internet', 'Carol')
    // Asks each process to look at its router again, then reads the types in the order of the
    // players given.
    const look = async (...players: Player[]) => {
      await Promise.all(players.map(({ line }) => line.call('refreshNat')))
      return players.map(({ state }) => state.natType)
    }
    await setRouters('portRestricted', 'symmetric')
    expect(await look(alice, bob, carol)).toEqual(['Restrict Port NAT', 'Symmetric NAT', 'Open Internet'])
    expect(alice.state.ips).toEqual(['9.0.0.11'])
    await setRouters('restricted', 'fullCone')
    expect(await look(alice, bob)).toEqual(['Restrict NAT', 'Full Cone'])
    await setRouters('blocked')
    expect(await look(alice)).toEqual(['Blocked'])
  })

  test('connect through routers that let in whoever was asked', async () => {
    await setRouters('portRestricted')
    expect(await connect(alice, bob)).not.toContain('relay')
  })

  test('find each other again in their group when one of them gets another address, or starts anew', async () => {
    await setRouters('portRestricted')
    // Each try of this test uses a new group, as the players of a failed try are still connected to theirs.
    const group = randomUUID()
    // This test kills one of its players, so it uses its own instead of Alice and Bob, whom later
    // tests still need.
    const [carol, dave] = await Promise.all([startPlayer('home11', 'Carol'), startPlayer('home12', 'Dave')])
    // The expected array has one element, so a second connection, such as a dead one left in the
    // list, also fails the check.
    const expectFriend = ({ state }: Player, friend: object) =>
      vi.waitFor(() => expect(state.connections).toMatchObject([{ connectionState: 'connected', ...friend }]), 60_000)
    for (const { line } of [carol, dave]) await line.call('joinGroup', group)
    await expectFriend(carol, { userInfo: { name: 'Dave' } })
    // Both ends know the connection by the same id. Finding it again after the move shows that no
    // new connection has replaced it.
    const { id } = carol.state.connections[0]!

    await homes!.moveRouter(11, '9.0.0.21')
    // The players' connection and its channels stay open when the address of one changes.
    await expectFriend(dave, { id, selectedCandidate: { remote: { address: '9.0.0.21' } } })
    await expectFriend(carol, { id })

    // The player's process is a child of the one that entered the network namespace.
    const { pid } = dave.process
    // The file lists child ids separated by spaces. Number() ignores the space at the end, but two
    // children would give NaN. SIGKILL leaves the process no chance to say goodbye to Carol.
    process.kill(Number(readFileSync(`/proc/${pid}/task/${pid}/children`, 'utf8')), 'SIGKILL')
    const daveAgain = await startPlayer('home12', 'Dave')
    await daveAgain.line.call('joinGroup', group)
    await expectFriend(daveAgain, { userInfo: { name: 'Carol' } })
    // Carol must have dropped the connection to the killed process and hold only the new one.
    await expectFriend(carol, { id: daveAgain.state.connections[0]!.id })
    await Promise.all([end(carol), end(daveAgain)])
  })

  test('connect through a relay where nothing else is left, also when the preferred one is dead, and again after a break', async () => {
    // Symmetric routers use another outside port for each destination, so an address learned from
    // a server does not help the other player.
    await setRouters('symmetric')
    await alice.line.call('setPreferences', { kernel: 'node-datachannel', allowTurn: true, preferredTurn: DEAD_RELAY })
    expect(await connect(alice, bob)).toContain('relay')
    // Looks at the newest connection only, as the players still hold those of earlier tests.
    const expectBoth = (state: string) =>
      expect.poll(() => [alice, bob].map((player) => player.state.connections.at(-1)!.connectionState)).toEqual([state, state])
    // The loss has to be seen while the router is cut off. Afterwards the same connection must
    // recover without another call to connect().
    await homes!.whileCutOff(11, () => expectBoth('disconnected'))
    await expectBoth('connected')
    // Alice's process lives on into the next test, which must not succeed by way of a relay.
    await alice.line.call('setPreferences', { kernel: 'node-datachannel', allowTurn: false, preferredTurn: '' })
  })

  test('connect through ports that their routers open for them, and close again', async () => {
    await setRouters('symmetric')
    await Promise.all([homes!.openOnDemand(11, 'upnp'), homes!.openOnDemand(12, 'natpmp')])
    expect(await connect(alice, bob)).not.toContain('relay')
    // Counts the forwarding rules in each router. Without a match the count is 0.
    const listOpenPorts = async () => {
      const rules = await Promise.all(([11, 12] as const).map((number) => homes!.run(`router${number}`, ['nft', 'list', 'ruleset'])))
      return rules.map((text) => text.match(/dnat ip to/g)?.length ?? 0)
    }
    expect(await listOpenPorts()).toEqual([1, 1])
    // Only Alice's process ends, yet both counts must fall to 0, so Bob's running process has to
    // give up its port too. Alice cannot be used after this.
    await end(alice)
    await expect.poll(listOpenPorts).toEqual([0, 0])
  })
})
