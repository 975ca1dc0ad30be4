import { effectScope, ref } from 'vue'
import { expect, test, vi } from 'vitest'
import type { PeerPort } from '#shared/services/PeerService'
import type { PeerConnection } from '#shared/state/PeerState'
import { Emitter } from '#shared/util/Emitter'
import { useOtherExposedPorts } from './useOtherExposedPorts.ts'

test("a friend's game stands once in the list for as long as it is announced", () => {
  vi.useFakeTimers()
  const multiplayer = new Emitter()
  vi.stubGlobal('window', { multiplayer })
  const connections = ref([{ id: 'connection-of-alice', userInfo: { name: 'Alice' } }] as PeerConnection[])
  const scope = effectScope()
  const ports = scope.run(() => useOtherExposedPorts(connections))!

  const announce = (port: number, session: string) => multiplayer.emit('lan', { port, session } satisfies PeerPort)
  announce(25565, 'connection-of-alice')
  announce(25566, 'somebody')
  for (let turn = 0; turn < 4; turn++) {
    vi.advanceTimersByTime(1500)
    announce(25565, 'connection-of-alice')
    if (turn === 0) expect(ports.value).toEqual([{ port: 25565, user: 'Alice' }, { port: 25566, user: 'somebo' }])
  }
  expect(ports.value).toEqual([{ port: 25565, user: 'Alice' }])
  vi.advanceTimersByTime(5000)
  expect(ports.value).toEqual([])
  scope.stop()
})
