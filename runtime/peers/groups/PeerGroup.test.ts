import { afterAll, expect, test, vi } from 'vitest'
import { startGroupService } from '#tests/world/groupService'

const service = await startGroupService()
// What the build sets is read when the program is loaded.
process.env.PEER_GROUP_SERVICE = service.address
const { createPeerSide, endPeerSides } = await import('#tests/support/peerSides')
const { PeerGroup } = await import('./PeerGroup.ts')

afterAll(async () => {
  await endPeerSides()
  service.close()
})

test('all who join a group are connected to each other, and stay so when they leave it', async () => {
  const names = ['Alice', 'Bob', 'Carol']
  const players = await Promise.all(names.map(createPeerSide))
  const [alice, bob, carol] = players
  await alice!.hub.joinGroup('')
  await vi.waitFor(() => expect(alice!.state.groupState).toBe('connected'), 10_000)
  const { group } = alice!.state
  expect(group.length).toBeGreaterThan(20)
  await bob!.hub.joinGroup(` ${group}\n`)
  await carol!.hub.joinGroup(group)

  const listFriends = () => players.map(({ state }) => state.connections.filter(({ connectionState }) => connectionState === 'connected').map(({ userInfo }) => userInfo.name).sort())
  const everybodyElse = names.map((name) => names.filter((other) => other !== name))
  await vi.waitFor(() => expect(listFriends()).toEqual(everybodyElse), 20_000)
  await vi.waitFor(() => expect(bob!.state.ping).toBeGreaterThan(0), 10_000)
  await bob!.hub.leaveGroup()
  expect(bob!.state).toMatchObject({ group: '', groupState: 'closed', groupError: undefined })
  expect(listFriends()).toEqual(everybodyElse)
})

test('without a service, or with one that does not answer, players are told what else to do', async () => {
  for (const address of ['', 'ws://127.0.0.1:9']) {
    const commit = vi.fn()
    new PeerGroup({ id: '', createOffer: async () => undefined, acceptToken: async () => undefined, forgetAll: async () => {} }, commit, address).join('')
    await vi.waitFor(() => expect(commit).toHaveBeenLastCalledWith('groupErrorSet', expect.stringContaining('Manually Connect')), 10_000)
  }
})
