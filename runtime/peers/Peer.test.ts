/*
 * Tests when `Peer` gives up a connection, with event emitters in place of a network. The first
 * test feeds channels to a single `Peer` and closes them from the friend's side, with or without
 * data written before. The second joins two peers through `LastingLink` over lanes in memory and
 * moves many files at once. Both judge by whether `useless` is emitted.
 */
import { EventEmitter } from 'node:events'
import { buffer } from 'node:stream/consumers'
import { setImmediate } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { LastingLink } from './links/LastingLink.ts'
import { LANES, type PeerChannel, type PeerLink } from './links/PeerLink.ts'
import { Peer } from './Peer.ts'

/** Stand-in for a channel on which a friend asks for a file. */
function createChannel() {
  const events = new EventEmitter()
  const channel = {
    // `last` is inclusive, so 0 to 4 asks for five bytes, the length of `small`.
    getLabel: () => '{"type":"file","path":"options.txt","first":0,"last":4}',
    isOpen: () => true,
    bufferedAmount: () => 0,
    sendMessage: () => true,
    sendMessageBinary: () => true,
    onOpen: () => {},
    onMessage: () => {},
    onClosed: (listener: () => void) => void events.on('closed', listener),
    close: () => {},
  } satisfies PeerChannel
  return { channel, leave: () => events.emit('closed') }
}

test('whoever fetches thousands of small files stays, and whoever only asks for them does not', async () => {
  // No control channel is ever emitted here, so `Peer` starts no ping timer and never resets
  // `leftCount`. The 3000 streams of the first loop would exceed its limit of 1000 if those that
  // got data counted.
  const link = Object.assign(new EventEmitter(), { close() {} }) as unknown as PeerLink
  const peer = new Peer(link)
  const useless = vi.fn()
  peer.on('useless', useless)
  let isGiven = true
  peer.on('request', (_request, stream) => isGiven && stream.write('small'))
  for (const _ of Array(3000)) {
    const { channel, leave } = createChannel()
    link.emit('channel', channel)
    await setImmediate()
    leave()
  }
  expect(useless).not.toHaveBeenCalled()

  isGiven = false
  for (const _ of Array(1100)) {
    const { channel, leave } = createChannel()
    link.emit('channel', channel)
    leave()
    // Lets the closed stream emit its events before the next one opens. Otherwise `acceptedCount`
    // would reach 256, and the reason would be too many channels.
    await setImmediate()
  }
  expect(useless).toHaveBeenCalledWith('it opens channels for nothing')
  peer.close()
})

/** Creates two connected launchers. Other messages overtake files, as in a browser's connection. */
function connectPeers() {
  const carriers = [true, false].map((initiator) => Object.assign(new EventEmitter(), { initiator, close() {} }) as unknown as PeerLink)
  const peers = carriers.map((carrier) => new Peer(new LastingLink(carrier)))
  for (const label of LANES) {
    const ends = [new EventEmitter(), new EventEmitter()]
    for (const [index, end] of ends.entries()) {
      let last = Promise.resolve()
      const send = (message: string | Uint8Array) => {
        // Chaining on `last` keeps the order within one direction of a lane. Each message on
        // `files` also waits for a turn of the event loop, while the other lanes need only
        // microtasks and so get ahead.
        last = last.then(() => (label === 'files' ? setImmediate() : undefined)).then(() => void ends[1 - index]!.emit('message', message))
        return true
      }
      const onMessage = (listener: (message: string | Buffer) => void) => void end.on('message', listener)
      const channel = {
        getLabel: () => label,
        isOpen: () => true,
        bufferedAmount: () => 0,
        onClosed() {},
        onMessage,
        sendMessage: send,
        sendMessageBinary: send,
      }
      carriers[index]!.emit('channel', channel as unknown as PeerChannel)
    }
  }
  return peers as [Peer, Peer]
}

test('whoever gives many files at once hands the way no more than soon arrives', async () => {
  const [alice, bob] = connectPeers()
  const useless = vi.fn()
  alice.on('useless', useless)
  alice.on('request', (_request, stream) => stream.end(Buffer.alloc(300_000)))
  await new Promise<void>((resolve) => bob.on('open', resolve))
  // 64 files of 300,000 bytes make 19.2 MB under way at once, yet stay below the 256 streams that
  // `Peer` accepts.
  const files = Array.from({ length: 64 }, () => buffer(bob.openStream({ type: 'file', path: 'large.jar', first: 0, last: 299_999 })))
  expect(new Set((await Promise.all(files)).map(({ length }) => length))).toEqual(new Set([300_000]))
  expect(useless).not.toHaveBeenCalled()
  alice.close()
  bob.close()
})
