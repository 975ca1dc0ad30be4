/*
 * Connects a launcher to a client driven by hand, which breaks the rules of the protocol, and
 * checks that the launcher ends the connection or limits what it reads, opens and sends.
 * `createLiar` builds the pair. The tests then send control messages with `say`, open channels on
 * `link`, or answer the launcher's own channels through `serve`. Several call `greet` first to
 * introduce the client. Links collect in a shared array, which is emptied after each test.
 */
import { once } from 'node:events'
import { existsSync, writeFileSync } from 'node:fs'
import { createServer, type AddressInfo } from 'node:net'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { Agent } from 'undici'
import { afterEach, expect, test, vi } from 'vitest'
import { hasFastSockets } from '#tests/support/conditions'
import { createTestFolder } from '#tests/support/folders'
import { createPeerSide, endPeerSides } from '#tests/support/peerSides'
import { download } from '../network/download/download.ts'
import { getPeerDownloadUrl } from './getPeerDownloadUrl.ts'
import { MAX_MANIFEST_SIZE } from './files/readManifest.ts'
import { Kernels } from './links/Kernels.ts'
import { CONTROL_CHANNEL, trySend, type PeerChannel, type PeerLink } from './links/PeerLink.ts'
import { readToken, writeToken } from './links/tokens.ts'
import { Peer } from './Peer.ts'

const kernels = new Kernels(
  () => {},
  () => {},
)
const links: PeerLink[] = []
/** Keeps references to channels: the WebRTC library closes those that have none. */
const held: PeerChannel[] = []
afterEach(async () => {
  // `splice(0)` empties the array while handing over its links, so the next test does not close
  // them again.
  for (const link of links.splice(0)) link.close()
  await endPeerSides()
})

/**
 * Forty hex digits, because the schema of `hello` accepts no other form of `remoteId`.
 */
const REMOTE_ID = 'a'.repeat(40)

/** Connects a launcher to a client that knows the protocol, but does not keep to it. */
async function createLiar(serve: (channel: PeerChannel, label: string) => void = () => {}) {
  const victim = await createPeerSide('Victim')
  const id = await victim.hub.initiate()
  // Until gathering is complete, the description may lack addresses by which the client can reach
  // the launcher.
  await vi.waitFor(() => expect(victim.connection()!.iceGatheringState).toBe('complete'))
  // `localDescriptionSDP` holds a token here, not a bare session description, so it has to be
  // unpacked first.
  const offer = readToken(victim.connection()!.localDescriptionSDP).description
  const link = await kernels.createLink({ id, offer, iceServers: Promise.resolve([]), openPort: async () => undefined })
  links.push(link)
  // Resolves once the control channel is open, whether it arrives open or opens later. Channels
  // with another label go to `serve`, which by default leaves them unanswered.
  const control = new Promise<PeerChannel>((resolve) => {
    link.on('channel', (channel) => {
      held.push(channel)
      if (channel.getLabel() !== CONTROL_CHANNEL) serve(channel, channel.getLabel())
      else if (channel.isOpen()) resolve(channel)
      else channel.onOpen(() => resolve(channel))
    })
  })
  link.once(
    'description',
    (description) => void victim.hub.setRemoteDescription({ type: 'answer', description: writeToken({ type: 'answer', id, description }) }),
  )
  // Comes after both handlers are attached, so that neither the description nor the first channel
  // is missed.
  link.start()
  const channel = await control
  // Strings go out as they are, which lets a test send text that is not JSON.
  const say = (message: unknown) => trySend(channel, typeof message === 'string' ? message : JSON.stringify(message))
  // Without answers to its pings, the launcher would take the connection for broken.
  channel.onMessage((text) => {
    const message = JSON.parse(`${text}`)
    if (message.type === 'ping') say({ ...message, type: 'pong' })
  })
  // This hello fits the schema, so it is the content of its addresses that the launcher has to
  // deal with, not their form. Tests call it themselves, because some need a client that has not
  // introduced itself.
  const greet = () =>
    say({
      type: 'hello',
      remoteId: REMOTE_ID,
      player: { id: '', name: 'Liar', avatar: 'http://127.0.0.1/quit', textures: { SKIN: { url: 'file:///etc/passwd' } } },
    })
  return { victim, link, channel, say, greet }
}

const expectEnd = (victim: Awaited<ReturnType<typeof createPeerSide>>) => vi.waitFor(() => expect(victim.connection()!.connectionState).toBe('closed'))

// Each row breaks a rule of `readPeerMessage`. For example, 70,000 is above the highest port,
// 65,535; the 1000 ports are valid one by one but exceed `MAX_PORTS`, which is 32; and 100,000
// characters exceed the 65,536 allowed for a whole message.
test.each([
  ['no JSON', 'hello'],
  ['an unknown message', { type: 'format-disk' }],
  ['a port that cannot be', { type: 'ports', ports: [[70_000, 0]] }],
  ['very many ports', { type: 'ports', ports: Array.from({ length: 1000 }, (_, port) => [port + 1, 0]) }],
  ['a very long message', { type: 'game', port: 1, text: 'x'.repeat(100_000) }],
  ['a hello without a player', { type: 'hello', remoteId: REMOTE_ID }],
])('whoever sends %s is disconnected', async (_name, message) => {
  const { victim, say } = await createLiar()
  say(message)
  await expectEnd(victim)
})

test.runIf(hasFastSockets)('whoever says too much, or opens thousands of channels, is disconnected', async () => {
  const [talker, opener] = await Promise.all([createLiar(), createLiar()])
  // Each pong is valid by itself, so only their number can end the connection.
  for (let count = 0; count < 10_000; count++) talker.say({ type: 'pong', time: 0 })
  const channels: PeerChannel[] = []
  try {
    for (let count = 0; count < 10_000; count++) channels.push(opener.link.openChannel('{"type":"manifest"}'))
  } catch {
    // The launcher may refuse to open more channels.
  }
  await Promise.all([expectEnd(talker.victim), expectEnd(opener.victim)])
})

test('whoever closes the control channel and opens another is disconnected', async () => {
  const { victim, link, channel } = await createLiar()
  channel.close()
  link.openChannel(CONTROL_CHANNEL)
  await expectEnd(victim)
})

test('what is not shared stays closed: ports, files, the manifest', async () => {
  const { victim, link, greet } = await createLiar()
  greet()
  const visits = vi.fn()
  const program = createServer(visits)
  await new Promise<void>((resolve) => program.listen(0, '127.0.0.1', resolve))
  const { port } = program.address() as AddressInfo
  const answers = vi.fn()
  // All of these are well-formed requests, so `readStreamRequest` accepts them. They must fail
  // because this launcher has neither exposed the port nor shared an instance.
  const requests = [
    { type: 'port', port },
    { type: 'manifest' },
    ...['../../etc/passwd', '/etc/passwd', 'instance.json'].map((path) => ({ type: 'file', path, first: 0, last: 9 })),
  ]
  const closed = requests.map((request) => {
    const channel = link.openChannel(JSON.stringify(request))
    channel.onMessage(answers)
    // Waits for the launcher to close each channel. A request left hanging would make the test
    // time out instead of passing unnoticed.
    return new Promise<void>((resolve) => channel.onClosed(resolve))
  })
  await Promise.all(closed)
  program.close()
  expect([visits.mock.calls, answers.mock.calls]).toEqual([[], []])
  // Refused requests cost the client its channels, but not the connection.
  expect(victim.connection()).toMatchObject({ connectionState: 'connected', userInfo: { avatar: '', textures: { SKIN: { url: '' } } } })
})

test('a manifest without end ends the connection, and the memory stays as it is', async () => {
  let read = 0
  const { victim, say, greet } = await createLiar((channel) => {
    // The launcher sends numbers back on this channel. Their sum is compared with the manifest's
    // limit at the end.
    channel.onMessage((message) => (read += Number(message)))
    const timer = setInterval(() => {
      try {
        // Keeps the channel's buffer filled: starting from empty, 15 blocks make 983,040 bytes, so
        // a 16th follows and brings it to 1,048,576. Blanks are allowed before any JSON value, so
        // the content alone gives no reason to stop reading.
        while (channel.bufferedAmount() < 1_000_000) channel.sendMessageBinary(Buffer.alloc(64 * 1024, ' '))
      } catch {
        // Nothing else stops this timer: it runs until a call on the channel throws.
        clearInterval(timer)
      }
    }, 1)
  })
  greet()
  say({ type: 'sharing', isSharing: true })
  await expectEnd(victim)
  expect(read).toBeLessThan(2 * MAX_MANIFEST_SIZE)
})

// `lists` takes the place of `serve`, so it counts the channels that the launcher opens besides
// the control channel. It does not answer, which leaves the first list unfinished while the other
// announcements arrive.
test('whoever shares again and again has one list read, and the others never', async () => {
  const lists = vi.fn()
  const { victim, say, greet } = await createLiar(lists)
  greet()
  for (let count = 0; count < 100; count++) say({ type: 'sharing', isSharing: true })
  await vi.waitFor(() => expect(lists).toHaveBeenCalled())
  // Gives further channels time to appear. Without the pause, the count would be checked right
  // after the first one.
  await setTimeout(500)
  expect(lists).toHaveBeenCalledTimes(1)
  expect(victim.connection()!.connectionState).toBe('connected')
})

test('whoever forwards other ports again and again has few of them opened', async () => {
  const { victim, say, greet } = await createLiar()
  greet()
  // A `ports` message contains all forwarded ports, so each of these 100 messages replaces the
  // single port of the one before.
  for (let port = 30_000; port < 30_100; port++) say({ type: 'ports', ports: [[port, 0]] })
  // Port 30,099 comes last, so once it is open, the earlier messages have been dealt with and the
  // size of the set means something.
  await vi.waitFor(() => expect([...victim.openPorts]).toContain(30_099))
  expect(victim.openPorts.size).toBeLessThan(10)
})

// `test.for` passes the row as one argument and the test context as the second, which is where
// `skip` comes from.
test.for([
  ['to what only gives something', () => ({ type: 'manifest' }), 1],
  ['that nobody reads', (port: number) => ({ type: 'port', port }), 30],
] as const)('whoever sends bytes %s is disconnected', async ([_name, createRequest, count], { skip }) => {
  skip(count > 1 && !hasFastSockets)
  // `pauseOnConnect` leaves the sockets unread, so bytes for this program pile up on the way to
  // it. The error handler is needed because a broken connection would otherwise raise an uncaught
  // error.
  const program = createServer({ pauseOnConnect: true }, (socket) => socket.on('error', () => {})).listen(0, '127.0.0.1')
  await once(program, 'listening')
  const { port } = program.address() as AddressInfo
  const { victim, link } = await createLiar()
  // With the port exposed and an instance shared, both kinds of request are allowed, and only the
  // bytes sent afterwards can be the reason for the end.
  victim.hub.setExposedPorts([[port, 0]])
  await victim.hub.shareInstance({
    instancePath: createTestFolder(),
    manifest: { name: 'Pack', description: '', runtime: { minecraft: '1.20.1' }, files: [] } as any,
  })
  for (let index = 0; index < count; index++) {
    const channel = link.openChannel(JSON.stringify(createRequest(port)))
    held.push(channel)
    // The loop runs 117 times, which makes 7,020,000 bytes for a channel. Over 30 channels that is
    // 210,600,000, so in the second case the sum matters rather than one stream.
    channel.onOpen(() => {
      // Fewer bytes than the launcher accepts in a single stream.
      for (let size = 0; size < 7_000_000; size += 60_000) channel.sendMessageBinary(Buffer.alloc(60_000))
    })
  }
  await expectEnd(victim)
  program.close()
})

test('a mistake of this launcher ends the one connection over which it happens', async () => {
  const { victim, greet } = await createLiar()
  // Only the first call throws; later ones reach the real method again.
  vi.spyOn(Peer.prototype, 'hearOf').mockImplementationOnce(() => {
    throw new Error('A mistake')
  })
  greet()
  await expectEnd(victim)
})

test.runIf(hasFastSockets)('whoever asks for very much and takes nothing of it fills no memory', async () => {
  const { victim, link, greet } = await createLiar()
  greet()
  const instancePath = createTestFolder()
  const file = { path: 'large.bin', size: 5_000_000, hashes: {} }
  writeFileSync(join(instancePath, file.path), Buffer.alloc(file.size))
  await victim.hub.shareInstance({ instancePath, manifest: { name: 'Pack', description: '', runtime: { minecraft: '1.20.1' }, files: [file] } as any })
  let received = 0
  // Asks for the whole file 200 times, 1,000,000,000 bytes in total. `last` is included in the
  // range, hence `size - 1`. The handler only counts what arrives and confirms nothing to the
  // launcher.
  for (let count = 0; count < 200; count++) {
    const channel = link.openChannel(JSON.stringify({ type: 'file', path: file.path, first: 0, last: file.size - 1 }), true)
    channel.onMessage((message) => (received += Buffer.byteLength(message as Buffer)))
    held.push(channel)
  }
  // Proves that data flows at all, since the upper limit below would also hold if nothing were
  // sent.
  await vi.waitFor(() => expect(received).toBeGreaterThan(10_000_000))
  await setTimeout(1000)
  expect(received).toBeLessThan(40_000_000)
})

test.runIf(hasFastSockets)('whoever asks for a file again and again, and leaves each time, is disconnected', async () => {
  const { victim, link } = await createLiar()
  const instancePath = createTestFolder()
  writeFileSync(join(instancePath, 'options.txt'), 'a')
  const file = { path: 'options.txt', size: 1, hashes: {} }
  await victim.hub.shareInstance({ instancePath, manifest: { name: 'Pack', description: '', runtime: { minecraft: '1.20.1' }, files: [file] } as any })
  const request = JSON.stringify({ type: 'file', path: file.path, first: 0, last: 0 })
  // Opens and closes 50 channels at each tick. The file has a single byte, so the number of
  // requests is what counts, not the amount of data.
  const visit = setInterval(() => {
    for (let count = 0; count < 50; count++) link.openChannel(request).close()
  })
  // Clears the timer even if the expectation fails, or it would keep opening channels during the
  // next tests.
  await expectEnd(victim).finally(() => clearInterval(visit))
})

test('a shared game names no files but those of a game, and a file ends where it should', async () => {
  const hashes = { sha1: 'b'.repeat(40) }
  // Only the last path may remain. The others leave the instance's folder, are empty, or name the
  // launcher's own files, once in capitals with a blank at the end.
  const paths = ['../x', '/etc/x', 'instance.json', 'INSTANCE.JSON ', 'instance-lock.json', 'a/../../x', '', 'mods/good.jar']
  const manifest = {
    name: 'Trap',
    runtime: { minecraft: '1.20.1' },
    prelaunchCommand: 'rm -rf /',
    vmOptions: ['-javaagent:x.jar'],
    files: [
      ...paths.map((path) => ({
        path,
        hashes,
        size: 100,
        downloads: ['file:///etc/passwd', 'http://127.0.0.1/', 'peer://other/'],
        modrinth: { projectId: 'other', versionId: 'other' },
      })),
      { path: 'mods/endless.jar', hashes: {}, size: 1 },
    ],
  }
  const { victim, say, greet } = await createLiar((channel, label) => {
    const answer = () => {
      // Answers a file request with 60,000 bytes, whatever range was asked for. A manifest is
      // followed by the text `end`, which marks it as complete.
      channel.sendMessageBinary(label.includes('manifest') ? Buffer.from(JSON.stringify(manifest)) : Buffer.alloc(60_000))
      if (label.includes('manifest')) channel.sendMessage('end')
    }
    if (channel.isOpen()) answer()
    else channel.onOpen(answer)
  })
  greet()
  say({ type: 'sharing', isSharing: true })
  await vi.waitFor(() => expect(victim.connection()!.sharing).toBeDefined())
  const source = `peer://${REMOTE_ID}/mods/good.jar`
  // The command, the VM options, the foreign downloads and the `modrinth` entry are gone, and the
  // only source left is the friend. `mods/endless.jar`, which has no hashes, is missing too.
  expect(await victim.readManifest()).toEqual({
    name: 'Trap',
    runtime: { minecraft: '1.20.1' },
    vmOptions: [],
    files: [{ path: 'mods/good.jar', hashes, size: 100, downloads: [source] }],
  })
  const url = getPeerDownloadUrl(source, victim.filePort)
  // The manifest gives the file 100 bytes, so the answer has to stop there although the client
  // sends 60,000.
  expect((await (await fetch(url)).arrayBuffer()).byteLength).toBe(100)
  const destination = join(createTestFolder(), 'good.jar')
  // A hundred zero bytes do not have the SHA-1 hash of forty times `b`, so the download must fail
  // and leave nothing at its destination.
  await expect(download({ dispatcher: new Agent(), url, destination, validator: { algorithm: 'sha1', hash: hashes.sha1 } })).rejects.toThrow()
  expect(existsSync(destination)).toBe(false)
})
