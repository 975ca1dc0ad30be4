/*
 * Tests `Lane` without a network: pairs of fake carriers pass messages between two lanes, or
 * between a lane and a test that plays a misbehaving friend. Covered are resending after breaks,
 * and the limits at which a lane emits `breach`.
 */
import { EventEmitter } from 'node:events'
import { setTimeout } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { Lane } from './Lane.ts'
import type { PeerChannel } from './PeerLink.ts'

/** Creates two connected channels. After `lifetime` messages from one end, all that follow are lost, as when a connection breaks. */
function createCarriers(lifetime = Infinity) {
  const ends = [0, 1].map(() => new EventEmitter())
  return ends.map((end, index) => {
    let count = 0
    const pass = (message: string | Uint8Array) => {
      // Lost messages still return true, so the sender cannot notice the loss. Delivery in a
      // microtask lets both lanes call `use` before the first count arrives.
      if (count++ < lifetime) queueMicrotask(() => ends[1 - index]!.emit('message', message))
      return true
    }
    const onMessage = (listener: (message: string | Buffer) => void) => void end.on('message', listener)
    return { isOpen: () => true, bufferedAmount: () => 0, onMessage, sendMessage: pass, sendMessageBinary: pass } as unknown as PeerChannel
  })
}

test('what is said in channels arrives once and in order, however often the connection breaks', async () => {
  const [alice, bob] = [new Lane(), new Lane()]
  const heard: (string | Buffer)[] = []
  const onClosed = vi.fn()
  bob.on('channel', (channel) => {
    channel.onMessage((message) => {
      heard.push(message as string)
      channel.sendMessage(`${message}!`)
    })
    channel.onClosed(onClosed)
  })
  const channel = alice.openChannel('talk')
  const answers: unknown[] = []
  channel.onMessage((message) => answers.push(message))
  const said: (string | Buffer)[] = []
  // In the first round, three messages leave Alice: her count, the opening of the channel and the
  // text `0`. Bob begins the next round with the count 2, so she drops those two and resends from
  // `1`.
  for (const lifetime of [3, 4, 1, 5, Infinity]) {
    const carriers = createCarriers(lifetime)
    alice.use(carriers[0]!)
    bob.use(carriers[1]!)
    for (let count = 0; count < 5; count++) {
      said.push(`${said.length}`)
      channel.sendMessage(said.at(-1) as string)
    }
    await new Promise(setImmediate)
    if (lifetime === Infinity) break
    // Without a pause, the next `use` would be a breach, as the lane is still ready.
    alice.pause()
    bob.pause()
  }
  expect(heard).toEqual(said)
  expect(answers).toEqual(said.map((text) => `${text}!`))
  const bytes = Buffer.alloc(60_000, 'x')
  // One message stays below the 65,536 bytes after which Bob confirms; the second exceeds them.
  for (let count = 0; count < 2; count++) channel.sendMessageBinary(bytes)
  await new Promise(setImmediate)
  expect(heard.at(-1)).toEqual(bytes)
  // Once the other side has confirmed messages, they are deleted.
  expect(channel.bufferedAmount()).toBeLessThan(bytes.length)
  channel.close()
  await new Promise(setImmediate)
  expect(onClosed).toHaveBeenCalledOnce()
})

test.each([0, 60_000])('for whoever confirms nothing, only so much is kept, in messages of %i bytes', (size) => {
  // Without a carrier, everything is kept. An empty message counts 5 + 256 = 261 bytes towards the
  // 16 MiB, so the breach comes with message 64,281.
  const lane = new Lane()
  const onBreach = vi.fn()
  lane.on('breach', onBreach)
  const channel = lane.openChannel('talk')
  let kept = 0
  // An empty message needs memory, too.
  for (; !onBreach.mock.calls.length && kept < 50_000_000; kept += size + 100) channel.sendMessageBinary(Buffer.alloc(size))
  expect(kept).toBeLessThan(20_000_000)
})

// `NaN` fails every comparison, so the lane must test for the valid range, not for the invalid
// ones.
test.each(['1', '-1', 'NaN'])('whoever confirms %s of no messages does not keep to the rules', (count) => {
  const lane = new Lane()
  const onBreach = vi.fn()
  lane.on('breach', onBreach)
  const [carrier, other] = createCarriers()
  lane.use(carrier!)
  other!.sendMessage(count)
  return vi.waitFor(() => expect(onBreach).toHaveBeenCalledOnce())
})

test.each([
  [1000, 1],
  [500, 0],
])('of %i short messages at a time, very many are too many: %i', async (size, breaches) => {
  const lane = new Lane()
  // After the pause, the lane ignores this carrier, so one flood counts as one breach.
  const onBreach = vi.fn(() => lane.pause())
  lane.on('breach', onBreach)
  const [carrier, other] = createCarriers()
  lane.use(carrier!)
  for (let turn = 0; turn < 100; turn++) {
    // 1000 messages reach `FULL_TURN`, so the count goes on and passes 32,000 in the 33rd turn;
    // 500 reset it each time. Bytes of 2 make a valid header for an unopened channel, whose
    // content is dropped.
    for (let count = 0; count < size; count++) other!.sendMessageBinary(Buffer.alloc(6, 2))
    await setTimeout()
  }
  expect(onBreach).toHaveBeenCalledTimes(breaches)
})
