import { once } from 'node:events'
import { createServer } from 'node:http'
import { connect, type AddressInfo } from 'node:net'
import { pipeline } from 'node:stream'
import { setTimeout } from 'node:timers/promises'
import { afterAll, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { PeerState } from '#shared/state/PeerState'
import { startGroupService } from '#tests/world/groupService'
import { writeToken } from '../links/tokens.ts'

const service = await startGroupService()
// The launcher reads the address of the service for groups when its module is loaded.
process.env.PEER_GROUP_SERVICE = service.address
const { createPeerSide, endPeerSides } = await import('#tests/support/peerSides')
const { PeerGroup } = await import('./PeerGroup.ts')

afterAll(async () => {
  await endPeerSides()
  service.close()
})

test('all who join a group are connected to each other, and stay so when they leave it', async () => {
  const names = ['Alice', 'Bob', 'Carol']
  const players = await Promise.all(names.map((name) => createPeerSide(name)))
  const [alice, bob, carol] = players
  await alice!.hub.joinGroup('')
  await vi.waitFor(() => expect(alice!.state.groupState).toBe('connected'))
  const { group } = alice!.state
  expect(group.length).toBeGreaterThan(20)
  await bob!.hub.joinGroup(`Alice: “${group}”.\n`)
  await carol!.hub.joinGroup(group)

  const listFriends = () =>
    players.map(({ state }) =>
      state.connections
        .filter(({ connectionState }) => connectionState === 'connected')
        .map(({ userInfo }) => userInfo.name)
        .sort(),
    )
  const everybodyElse = names.map((name) => names.filter((other) => other !== name))
  await vi.waitFor(() => expect(listFriends()).toEqual(everybodyElse))
  await vi.waitFor(() => expect(bob!.state.ping).toBeGreaterThan(0))
  await bob!.hub.leaveGroup()
  expect(bob!.state).toMatchObject({ group: '', groupState: 'closed', groupError: undefined })
  expect(listFriends()).toEqual(everybodyElse)

  // After the user has disconnected a player, the group does not connect the two again.
  await alice!.hub.drop(alice!.state.connections.find(({ userInfo }) => userInfo.name === 'Carol')!.id)
  service.interrupt()
  await vi.waitFor(() => expect(alice!.state.groupState).toBe('connecting'))
  await bob!.hub.joinGroup(group)
  await vi.waitFor(() => expect([alice, bob, carol].map((player) => player!.state.groupState)).toEqual(Array(3).fill('connected')))
  await setTimeout(3000)
  expect(listFriends()).toEqual([['Bob'], ['Alice', 'Carol'], ['Bob']])
})

const nobody = {
  id: '',
  knows: () => false,
  listConnections: () => [],
  seekAll: () => {},
  meet: async () => undefined,
  acceptToken: async () => undefined,
  forgetAll: () => {},
}

function createGroup(address: string, proxy = '', meeting = nobody) {
  const state = new PeerState()
  const commit = (name: string, payload: unknown) => (state as any)[name](payload)
  return { state, group: new PeerGroup(meeting, commit, async () => ({ proxy }), address) }
}

test('whom the player has just disconnected is not greeted again', async () => {
  const [dropped, lost] = ['a', 'b'].map((letter) => letter.repeat(40))
  const { state, group } = createGroup(service.address, '', { ...nobody, knows: () => true })
  const heard: string[] = []
  const other = new WebSocket(`${service.address}/evening`).on('message', (text) => heard.push(JSON.parse(`${text}`).to))
  await once(other, 'open')
  group.join('evening')
  await vi.waitFor(() => expect(state.groupState).toBe('connected'))
  const greetings = [group.greet(dropped!), group.greet(lost!)]
  group.avoid(dropped!)
  await Promise.all(greetings)
  await vi.waitFor(() => expect(heard).toEqual([undefined, lost]))
  group.leave()
  other.close()
})

test('without a service, or with one that does not answer, players are told what else to do', async () => {
  const token = writeToken({ type: 'offer', id: 'connection', description: 'v=0\r\na=ice-ufrag:x\r\na=fingerprint:x\r\n' })
  for (const [address, id, groupError] of [
    ['', '', 'noService'],
    ['ws://127.0.0.1:9', '', 'unreachable'],
    ['ws://127.0.0.1:9', `Bob: ${token}`, 'isToken'],
  ] as const) {
    const { state, group } = createGroup(address)
    group.join(id)
    await vi.waitFor(() => expect(state).toMatchObject({ groupState: 'closed', groupError }))
  }
})

test("a group is reached through the player's proxy, and comes back by itself when the line breaks", async () => {
  const targets: string[] = []
  const proxy = createServer().on('connect', ({ url, headers }, socket) => {
    targets.push(`${url} ${headers['proxy-authorization']}`)
    const tunnel = connect(Number(new URL(service.address).port), '127.0.0.1', () => socket.write('HTTP/1.1 200 OK\r\n\r\n'))
    pipeline(socket, tunnel, socket, () => {})
  })
  await new Promise<void>((resolve) => proxy.listen(0, '127.0.0.1', resolve))
  const { state, group } = createGroup('ws://groups.example/', `http://me:secret@127.0.0.1:${(proxy.address() as AddressInfo).port}`)
  group.join('friends')
  await vi.waitFor(() => expect(state).toMatchObject({ group: 'friends', groupState: 'connected' }))

  service.interrupt()
  await vi.waitFor(() => expect(state).toMatchObject({ groupState: 'connecting', groupError: 'brokenOff' }))
  await vi.waitFor(() => expect(state).toMatchObject({ group: 'friends', groupState: 'connected', groupError: undefined }))
  expect(targets).toEqual(Array(2).fill(`groups.example:80 Basic ${btoa('me:secret')}`))

  service.interrupt()
  await vi.waitFor(() => expect(state.groupState).toBe('connecting'))
  group.leave()
  expect(state).toMatchObject({ group: '', groupState: 'closed', groupError: undefined })
  proxy.close()
})
