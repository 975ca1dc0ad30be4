import { EventEmitter } from 'node:events'
import { setImmediate } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import type { PeerChannel, PeerLink } from './links/PeerLink.ts'
import { Peer } from './Peer.ts'

/** A channel that the other side opens for a file. */
function createChannel() {
  const events = new EventEmitter()
  const channel = {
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
    await setImmediate()
  }
  expect(useless).toHaveBeenCalledWith('it opens channels for nothing')
  peer.close()
})
