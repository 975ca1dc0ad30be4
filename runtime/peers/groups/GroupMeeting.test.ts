import { EventEmitter } from 'node:events'
import { setTimeout } from 'node:timers/promises'
import { afterEach, expect, test, vi } from 'vitest'
import { createPeerSide, endPeerSides } from '#tests/support/peerSides'
import { Kernels } from '../links/Kernels.ts'
import type { PeerLink } from '../links/PeerLink.ts'
import { writeToken } from '../links/tokens.ts'
import { GroupMeeting } from './GroupMeeting.ts'

afterEach(endPeerSides)

test('however many strangers come at once, only so many get a place, and who comes later gets theirs', async () => {
  const createLink = vi.spyOn(Kernels.prototype, 'createLink').mockImplementation(async () => {
    await setTimeout(10)
    return Object.assign(new EventEmitter(), { start() {}, close() {} }) as unknown as PeerLink
  })
  const { hub, state } = await createPeerSide('Alice')
  const meeting = new GroupMeeting('alice', hub)
  const description = 'v=0\r\na=ice-ufrag:x\r\na=fingerprint:x\r\n'
  for (let count = 0; count < 300; count++) {
    const id = count % 2 ? `connection-${count}` : 'one-for-many'
    void meeting.acceptToken(`stranger ${count}`, writeToken({ type: 'offer', id, description }))
  }
  await vi.waitFor(() => expect(state.connections).toHaveLength(64))
  await setTimeout(100)
  expect([createLink.mock.calls.length, state.connections.length]).toEqual([64, 64])
  void meeting.acceptToken('friend', writeToken({ type: 'offer', id: 'connection-last', description }))
  await vi.waitFor(() => expect(state.connections.at(-1)?.id).toBe('connection-last'))
  expect(state.connections).toHaveLength(64)
  createLink.mockRestore()
})

test('of a member who greets again and again, few greetings wait for their turn', async () => {
  const seek = vi.fn(() => setTimeout(10, true))
  const meeting = new GroupMeeting('alice', { findConnection: () => 'known', getFriend: () => ({ seek }) } as any)
  const greet = () => meeting.meet('bob', ['known'])
  await Promise.all(Array.from({ length: 1000 }, greet))
  const count = seek.mock.calls.length
  expect(count).toBeLessThan(10)
  await greet()
  expect(seek).toHaveBeenCalledTimes(count + 1)
})
