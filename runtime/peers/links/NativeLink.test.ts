/*
 * Takes a link that answers an offer through twelve failed attempts on a fake connection, then a
 * success, and checks the states it reports.
 */
import { expect, test, vi } from 'vitest'
import { NativeLink } from './NativeLink.ts'

// Ends the pauses in `retry` at once.
vi.mock('node:timers/promises', () => ({ setTimeout: async () => {} }))

test('whoever has answered reads after some tries that there is no way, and is connected all the same once there is one', async () => {
  const tell = { state: (_: string) => {} }
  class Connection {
    state = () => 'failed'
    onStateChange = (listener: typeof tell.state) => (tell.state = listener)
    getSelectedCandidatePair = () => null
  }
  for (const name of ['onSignalingStateChange', 'onGatheringStateChange', 'onDataChannel', 'setRemoteDescription', 'setLocalDescription', 'close']) {
    Object.assign(Connection.prototype, { [name]() {} })
  }
  const certificate = { cert: '', private: '' }
  // With an offer, `initiator` is false, so MAX_TRIES does not limit the attempts.
  const link = new NativeLink({ PeerConnection: Connection } as never, { id: 'a', offer: 'o=rtc ', port: 1, certificate, stunServers: [], relays: [] })
  const states: string[] = []
  link.on('connectionState', (state) => states.push(state))
  link.start()
  for (let count = 0; count < 12; count++) {
    const { state } = tell
    state('connecting')
    state('failed')
    // `retry` runs on asynchronously, and until the next connection registers its listener, the
    // link ignores further states.
    await vi.waitFor(() => expect(tell.state).not.toBe(state))
  }
  tell.state('connected')
  // Tries 1 to 8 report "connecting", the eighth failure adds "disconnected", and tries 9 to 12
  // report nothing.
  expect(states).toEqual([...Array(8).fill('connecting'), 'disconnected', 'connected'])
})
