/*
 * Runs pairs of hubs in one process and lets them talk over real sockets, with tokens handed
 * across by the test as players would do in a chat. `createFriends` makes the full exchange of
 * offer and answer, and most tests start from its two connected sides. State from a hub arrives
 * with a delay, so the tests poll it with `vi.waitFor` instead of reading it once. Several tests
 * also start small TCP or UDP programs that play the part of a game or of other software on the
 * machine.
 */
import { createSocket } from 'node:dgram'
import { once } from 'node:events'
import { connect as openSocket, createServer, type AddressInfo } from 'node:net'
import { createHash, randomBytes } from 'node:crypto'
import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { buffer, text } from 'node:stream/consumers'
import { setTimeout } from 'node:timers/promises'
import { afterEach, expect, test, vi } from 'vitest'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import { hasFastSockets } from '#tests/support/conditions'
import { createTestFolder } from '#tests/support/folders'
import { createPeerSide, endPeerSides, hearNoGames } from '#tests/support/peerSides'
import { createSlowWay } from '#tests/support/slowWay'
import { getSharedNow } from './files/getSharedNow.ts'
import { getPeerDownloadUrl } from './getPeerDownloadUrl.ts'
import { readToken, writeToken } from './links/tokens.ts'
import { Peer } from './Peer.ts'

// Also runs when a test has thrown, so the tests need no `finally` for their hubs.
afterEach(endPeerSides)

/** An ICE candidate that the WebRTC library refuses. */
const IMPOSSIBLE = 'a=candidate:1 1 UDP 99999999999999999999 127.0.0.1 9 typ host\r\n'

type Side = Awaited<ReturnType<typeof createPeerSide>>

/**
 * Polls until a side has gathered all its ICE candidates, because a token taken earlier could lack
 * addresses. While the connection is not in the state yet, `connection?.` yields undefined, the
 * expectation fails and `waitFor` tries again.
 */
const getToken = ({ state }: Side, id: string) =>
  vi.waitFor(() => {
    const connection = state.connections.find((each) => each.id === id)
    expect(connection?.iceGatheringState).toBe('complete')
    return connection!.localDescriptionSDP
  })

/**
 * Connects two launchers.
 * @param lead changes each token on its way to the other player
 */
async function createFriends(lead = (token: string, _player: 0 | 1) => token) {
  const [alice, bob] = await Promise.all([createPeerSide('Alice'), createPeerSide('Bob')])
  const id = await alice.hub.initiate()
  const offer = await getToken(alice, id)
  // Chats add the sender's name, and break long lines.
  expect(await bob.hub.setRemoteDescription({ type: 'answer', description: `[20:15] Alice: ${lead(offer, 0).replace(/.{60}/g, '$&\n')}\nhere it is` })).toBe(id)
  // `setRemoteDescription` resolves once the connection has begun. Bob's answer only appears in
  // the state afterwards.
  await vi.waitFor(() => expect(bob.connection()!.localDescriptionSDP).not.toBe(''))
  const answer = bob.connection()!.localDescriptionSDP
  // The hub goes by the type inside the token, not by the `type` field next to it. Alice's
  // connection still waits for an answer here, which is how the hub knows the offer as her own, so
  // this check has to come before she accepts Bob's answer.
  await expect(alice.hub.setRemoteDescription({ type: 'answer', description: offer })).rejects.toThrow('your own')
  // Bob's connection began with an offer and waits for no answer, so his own token is refused too.
  await expect(bob.hub.setRemoteDescription({ type: 'answer', description: answer })).rejects.toThrow('waits')
  await expect(bob.hub.setRemoteDescription({ type: 'answer', description: 'hello' })).rejects.toThrow('no token')
  await alice.hub.setRemoteDescription({ type: 'answer', description: lead(answer, 1) })
  // Names travel in the `hello` message over the new connection. Seeing both proves that it
  // carries messages in both directions, not just that the tokens were accepted.
  await vi.waitFor(() => {
    expect(alice.connection()!.userInfo.name).toBe('Bob')
    expect(bob.connection()!.userInfo.name).toBe('Alice')
  })
  return { alice, bob, id }
}

/** Starts a stand-in for a program whose port is shared. It sends one word to each client. Returns its port. */
async function startProgram(word: string) {
  // On a busy machine, the client may time out and close the connection.
  const server = createServer((socket) => socket.on('error', () => {}).end(word))
  await new Promise<void>((resolve) => server.listen(0, resolve))
  return (server.address() as AddressInfo).port
}

test('two players connect by two tokens, and learn no more of each other than the game shows', async () => {
  const { alice, bob } = await createFriends()
  const offer = alice.connection()!.localDescriptionSDP
  const { userInfo, remoteId, connectionState, selectedCandidate } = alice.connection()!
  // `toEqual` compares the whole `userInfo`, so one more field with a value that reached Bob's
  // friend would fail the test.
  expect({ connectionState, userInfo }).toEqual({
    connectionState: 'connected',
    userInfo: { id: 'Bob', name: 'Bob', avatar: 'https://skins.example.com/Bob', textures: { SKIN: { url: '' } } },
  })
  expect(selectedCandidate?.remote.port).toBeGreaterThan(0)
  // The hub derives this id as the first 40 hex digits of a SHA-256 digest of its session id.
  // Friends therefore never see the session id itself.
  expect(remoteId).toMatch(/^[0-9a-f]{40}$/)
  await alice.hub.end()
  await vi.waitFor(() => expect(bob.connection()!.connectionState).toBe('closed'))
  // Bob's hub keeps the ended connection in its list along with the friend's id, and so it can
  // tell a used token from a new one.
  await expect(bob.hub.setRemoteDescription({ type: 'answer', description: offer })).rejects.toThrow('has ended')
})

test('a token that comes twice at once makes one connection, and one that nothing can answer leaves nothing behind', async () => {
  const [alice, bob] = await Promise.all([createPeerSide('Alice'), createPeerSide('Bob')])
  await alice.hub.initiate()
  await vi.waitFor(() => expect(alice.connection()!.iceGatheringState).toBe('complete'))
  const offer = alice.connection()!.localDescriptionSDP
  const enter = (description: string) => bob.hub.setRemoteDescription({ type: 'answer', description })
  // Both calls start before the connection is in the hub's list. The second finds the pending
  // promise of the first under the same id and waits for that one.
  await Promise.all([enter(offer), enter(offer)])
  expect(bob.state.connections).toHaveLength(1)
  const { type, description } = readToken(offer)
  // The new id makes this a connection of its own, and the added candidate makes its setup fail.
  // The hub must pass the error on and also remove whatever it had already stored, so the count
  // stays at 1.
  await expect(enter(writeToken({ type, id: 'another-one', description: description + IMPOSSIBLE }))).rejects.toThrow()
  expect(bob.state.connections).toHaveLength(1)
})

test('two who have lost each other meet again, whatever somebody else tells of a move', async () => {
  const { alice, bob, id } = await createFriends()
  for (const { hub } of [alice, bob]) {
    hub.getFriend(id)!.learn(IMPOSSIBLE)
    // Replaces only the next call of `answers`, so one check per side reports that the friend is
    // gone although the link works. Later calls run the real method, which the two need to find
    // each other again.
    vi.spyOn(Peer.prototype, 'answers').mockResolvedValueOnce(false)
    await hub.getFriend(id)!.seek()
  }
  expect(alice.connection()!.connectionState).toBe('disconnected')
  // No further token is entered, so the hubs have to restore the connection by themselves.
  await vi.waitFor(() => expect([alice, bob].map((side) => side.connection()!.connectionState)).toEqual(['connected', 'connected']))
})

test('after an outdated answer, the right one still connects two players', async () => {
  const [alice, bob] = await Promise.all([createPeerSide('Alice'), createPeerSide('Bob')])
  const id = await alice.hub.initiate()
  // Enters Alice's one offer on Bob's side and returns the answer that Bob's hub makes for it.
  const answer = async () => {
    await bob.hub.setRemoteDescription({ type: 'answer', description: await getToken(alice, id) })
    return getToken(bob, id)
  }
  const outdated = await answer()
  // Without this, Bob's hub would still know the id, begin nothing new for the same offer, and
  // give the same answer twice.
  await bob.hub.drop(id)
  // The array is built first, so both answers exist before Alice gets either. She then receives
  // the outdated one first, and must still accept the second.
  for (const description of [outdated, await answer()]) await alice.hub.setRemoteDescription({ type: 'answer', description })
  await vi.waitFor(() => expect([alice, bob].map((side) => side.connection()!.userInfo.name)).toEqual(['Bob', 'Alice']))
})

test('two players who both begin a connection keep one, and the same', async () => {
  const [alice, bob] = await Promise.all([createPeerSide('Alice'), createPeerSide('Bob')])
  const ids = await Promise.all([alice.hub.initiate(), bob.hub.initiate()])
  const connect = async (id: string, first: Side, second: Side) => {
    await second.hub.setRemoteDescription({ type: 'answer', description: await getToken(first, id) })
    await first.hub.setRemoteDescription({ type: 'answer', description: await getToken(second, id) })
  }
  // Both exchanges run at once, so for a moment each side can have two working connections. The
  // hub with the smaller remote id then drops one of them.
  await Promise.all([connect(ids[0]!, alice, bob), connect(ids[1]!, bob, alice)])
  await vi.waitFor(() => {
    // Puts the id next to the state, so that equal lists mean that both sides kept the same
    // connection, not one each.
    const left = [alice, bob].map(({ state }) => state.connections.map(({ id, connectionState }) => `${id} ${connectionState}`))
    expect(left[0]).toEqual([expect.stringContaining('connected')])
    expect(left[1]).toEqual(left[0])
  })
})

test('a world that one opens to the local network, and a port that one forwards, are open on the other side', async () => {
  const { alice, bob } = await createFriends()
  const world = await startProgram('world')
  const secret = await startProgram('secret')
  const forwarded = await startProgram('forwarded')
  const heard: string[] = []
  // `reuseAddr` lets several sockets on this machine bind the port, on which Minecraft announces
  // worlds to the local network.
  const game = createSocket({ type: 'udp4', reuseAddr: true }).on('message', (message) => heard.push(`${message}`))
  game.bind(4445, () => game.addMembership('224.0.2.60'))
  // Repeats the announcement, as a game does: UDP packets can get lost, and a listener that joins
  // late hears nothing of earlier ones.
  const timer = setInterval(() => game.send(`[MOTD]Alice[/MOTD][AD]${world}[/AD]`, 4445, '224.0.2.60'), 300)
  alice.hub.setExposedPorts([[forwarded, 0]])

  const ask = (port: number) => {
    // A port that accepts the connection but stays silent for a second counts as refused.
    // Otherwise it would hold up the answers of all the others.
    const socket = openSocket(port, '127.0.0.1').setTimeout(1000, () => socket.destroy(new Error('silent')))
    return text(socket).catch(() => 'refused')
  }
  const answers = async () => Promise.all([...bob.openPorts].map(ask))
  // Worlds of real games on this machine may be among the answers, too.
  await vi.waitFor(async () => expect(await answers()).toEqual(expect.arrayContaining(['forwarded', 'world'])))
  await vi.waitFor(async () => {
    // The test's own announcements end with `[/AD]`, so the filter drops them and leaves those
    // with more text after it. For `[AD]50123[/AD]` followed by such text, the expression yields
    // 50123.
    const announced = heard.filter((message) => !message.endsWith('[/AD]')).map((message) => Number(/\[AD\](\d+)/.exec(message)![1]))
    expect(await Promise.all([...bob.openPorts].filter((port) => announced.includes(port)).map(ask))).toContain('world')
  })
  expect([...bob.openPorts]).not.toContain(secret)
  clearInterval(timer)
  game.close()

  // Each call replaces the whole list, so an empty one withdraws the forwarded port.
  alice.hub.setExposedPorts([])
  await vi.waitFor(async () => expect(await answers()).not.toContain('forwarded'))
})

test("the player's own server can have the port of a friend's", async () => {
  hearNoGames()
  const { alice, bob } = await createFriends()
  // Lets the system pick a free port and releases it again, which gives a number that is very
  // likely still free.
  const server = createServer().listen(0)
  const { port } = server.address() as AddressInfo
  await new Promise((resolve) => server.close(resolve))
  alice.hub.setExposedPorts([[port, 765]])
  await vi.waitFor(() => expect(bob.openPorts.size).toBe(1))
  // Both sides run on this machine, and Bob's side has already opened its port for the friend's.
  // If it had taken the same address, `listen` would emit an error and `once` would reject.
  await once(server.listen(port), 'listening')
  server.close()
})

test('what programs of this machine do costs no connection to a friend', async () => {
  const { alice, bob } = await createFriends()
  const program = createServer((socket) => socket.on('error', () => {})).listen(0)
  alice.hub.setExposedPorts([[(program.address() as AddressInfo).port, 0]])
  await vi.waitFor(() => expect(bob.openPorts.size).toBe(1))
  // Many more connections than a game opens. The error handlers are needed because an unhandled
  // `error` event of a refused socket would end the test run.
  const sockets = Array.from({ length: 300 }, () => openSocket([...bob.openPorts][0]!, '127.0.0.1').on('error', () => {}))
  const game = createSocket('udp4')
  // Both numbers lie outside the valid range from 1 to 65535.
  for (const port of [0, 99_999]) game.send(`[MOTD]x[/MOTD][AD]${port}[/AD]`, 4445, '224.0.2.60')
  const ask = async (path: string) => {
    // Writes the request by hand, because `fetch` would reject or rewrite such paths. Characters 9
    // to 11 of `HTTP/1.1 404 Not Found` are the status, 404, and `Connection: close` lets `text`
    // finish.
    const socket = openSocket(bob.filePort, 'localhost')
    socket.end(`GET ${path} HTTP/1.1\r\nHost: localhost:${bob.filePort}\r\nConnection: close\r\n\r\n`)
    return (await text(socket)).slice(9, 12)
  }
  expect(await Promise.all(['//', ':99999', '/files/x?path=%'].map(ask))).toEqual(['404', '400', '404'])
  // Gives a connection time to break. Checked at once, the states could still look fine.
  await setTimeout(500)
  expect([alice, bob].map((side) => side.connection()!.connectionState)).toEqual(['connected', 'connected'])
  for (const socket of sockets) socket.destroy()
  game.close()
  program.close()
})

test('a friend gets the files of the shared game as they were then, and nothing else', async () => {
  const { alice, bob } = await createFriends()
  const instancePath = createTestFolder()
  mkdirSync(join(instancePath, 'config'))
  const content = randomBytes(9_000_000)
  const share = (path: string): InstanceFile => {
    writeFileSync(join(instancePath, path), content)
    return {
      path,
      size: content.length,
      hashes: { sha1: createHash('sha1').update(content).digest('hex') },
      downloads: ['file:///home/alice', 'https://cdn.example/'],
    }
  }
  // The name needs careful escaping: `#` becomes `%23`, the space `%20`, and the literal `%23`
  // becomes `%2523`. Decoding once too often or too rarely would lead to another file.
  const files = [share('config/a#b %23.txt'), share('gone.txt')]
  // One file is in the manifest but not on the disk, and `instance.json` is on the disk but not in
  // the manifest. Friends may get neither.
  rmSync(join(instancePath, 'gone.txt'))
  writeFileSync(join(instancePath, 'instance.json'), '{}')
  const manifest = { name: 'Pack', description: '', runtime: { minecraft: '1.20.1' }, files, vmOptions: ['-Xmx2G', '-javaagent:evil.jar'] }
  alice.hub.shareInstance({ instancePath, manifest: manifest as any })

  await vi.waitFor(() => expect(bob.connection()!.sharing).toBeDefined())
  const { sharing, remoteId } = bob.connection()!
  const source = `peer://${remoteId}/config/a%23b%20%2523.txt`
  const shared = (await bob.readManifest())!
  // The summary has no list of files, and of the two options only the memory limit gets through.
  expect(sharing).toEqual({ name: 'Pack', description: '', runtime: { minecraft: '1.20.1' }, vmOptions: ['-Xmx2G'] })
  // The `file:` address is dropped, and the friend's own address comes after the public one.
  expect(shared).toMatchObject({ ...sharing, files: [{ path: 'config/a#b %23.txt', downloads: ['https://cdn.example/', source] }] })
  expect(shared.files).toHaveLength(1)

  // Overwrites the file after it was shared. The downloads below must still return the first
  // content, which the manifest's hash describes.
  writeFileSync(join(instancePath, 'config/a#b %23.txt'), 'written by the game')
  const get = (address: string, range?: string) => fetch(getPeerDownloadUrl(address, bob.filePort), { headers: range ? { range } : {} })
  const whole = await get(source)
  expect(Buffer.from(await whole.arrayBuffer()).equals(content)).toBe(true)
  // The file has 9,000,000 bytes, so a range from 8,999,990 to the end covers the last 10.
  const part = await get(source, 'bytes=8999990-')
  expect(part.status).toBe(206)
  expect(await buffer(part.body as any)).toEqual(content.subarray(-10))
  for (const path of ['instance.json', 'gone.txt', '%2E%2E/secret', 'config']) expect((await get(`peer://${remoteId}/${path}`)).status, path).toBe(404)

  // A wrong hash makes the known entries look outdated, so the lookup has to return the entries
  // that the friend shares now.
  const old = shared.files.map((file) => ({ ...file, hashes: { sha1: 'other' } }))
  expect(await getSharedNow(old, (known) => bob.hub.findChangedFiles(known))).toEqual(shared.files)

  alice.hub.shareInstance({ instancePath })
  await vi.waitFor(() => expect(bob.connection()!.sharing).toBeUndefined())
  expect(await bob.readManifest()).toBeUndefined()
  expect((await get(source)).status).toBe(404)
})

test.runIf(hasFastSockets)('a game goes on while files flow over a slow way', async () => {
  hearNoGames()
  const way = await createSlowWay(2000)
  const { alice, bob } = await createFriends(way.lead)
  const instancePath = createTestFolder()
  // 20 files of 400,000 bytes make 8,000,000 bytes, enough to keep the slow way busy while the
  // game talks.
  const files = Array.from({ length: 20 }, (_, index) => ({ path: `${index}.jar`, size: 400_000, hashes: {} }))
  for (const { path, size } of files) writeFileSync(join(instancePath, path), randomBytes(size))
  await alice.hub.shareInstance({ instancePath, manifest: { name: 'Pack', description: '', runtime: { minecraft: '1.20.1' }, files } as any })
  const echo = createServer((socket) => socket.on('error', () => {}).pipe(socket)).listen(0)
  alice.hub.setExposedPorts([[(echo.address() as AddressInfo).port, 0]])
  await vi.waitFor(async () => expect([bob.openPorts.size, (await bob.readManifest())?.files.length]).toEqual([1, 20]))

  let answers = 0
  // Sends the next word only after an answer, so `answers` counts round trips. If files blocked
  // the way, the count would stand still.
  const game = openSocket([...bob.openPorts][0]!, '127.0.0.1').on('data', () => {
    answers++
    game.write('again')
  })
  game.write('hello')
  const downloads = (await bob.readManifest())!.files.map(async ({ downloads }) =>
    (await fetch(getPeerDownloadUrl(downloads![0]!, bob.filePort))).arrayBuffer(),
  )
  const sizes = (await Promise.all(downloads)).map(({ byteLength }) => byteLength)
  // Sending the files takes about four seconds.
  expect(answers).toBeGreaterThan(8)
  // The set leaves one value only if all 20 downloads have the full size.
  expect(new Set(sizes)).toEqual(new Set([400_000]))
  game.destroy()
  echo.close()
  // Ends the hubs here rather than after the test, since their packets still take the slow way
  // that closes next.
  await endPeerSides()
  way.close()
})

test('a friend who gets the logs gets no token with them', async () => {
  const { alice, bob } = await createFriends()
  const instancePath = createTestFolder()
  mkdirSync(join(instancePath, 'logs'))
  // The name has a letter that takes two bytes in UTF-8, which shows that masking the token leaves
  // other text intact. The mask has as many characters as the token, so the text also keeps its
  // length.
  writeFileSync(join(instancePath, 'logs/latest.log'), 'Jörg: (Session ID is token:SECRET:1)\nStopping!')
  const files = [{ path: 'logs/latest.log', hashes: {} }]
  await alice.hub.shareInstance({ instancePath, manifest: { name: 'Old', description: '', runtime: { minecraft: '1.12.2' }, files } as any })
  await vi.waitFor(() => expect(bob.connection()!.sharing).toBeDefined())
  const log = await fetch(getPeerDownloadUrl(`peer://${bob.connection()!.remoteId}/logs/latest.log`, bob.filePort))
  expect(await log.text()).toBe('Jörg: (Session ID is token:******:1)\nStopping!')
})

test('whoever downloads a game stays a friend when another is shared, and gets what both have', async () => {
  hearNoGames()
  const { alice, bob } = await createFriends()
  const instancePath = createTestFolder()
  // Writes the game's name into each of its files. The content of a download thus tells which game
  // it came from: 3 bytes for `one`, 5 for `other`.
  const share = async (name: string, paths: string[]) => {
    const files = paths.map((path) => ({ path, size: name.length, hashes: {} }))
    for (const { path } of files) writeFileSync(join(instancePath, path), name)
    await alice.hub.shareInstance({ instancePath, manifest: { name, description: '', runtime: { minecraft: '1.20.1' }, files } as any })
  }
  const names = Array.from({ length: 300 }, (_, index) => `${index}.jar`)
  await share('one', names)
  await vi.waitFor(async () => expect(await bob.readManifest()).toBeDefined())
  const { files } = (await bob.readManifest())!
  const get = ({ downloads }: InstanceFile) =>
    fetch(getPeerDownloadUrl(downloads![0]!, bob.filePort))
      .then((answer) => answer.text())
      .catch(() => 'broken')
  // A launcher never has more than 64 requests open at a time.
  const underWay = Promise.all(files.slice(0, 64).map(get))
  // Shares only `299.jar` while the first 64 downloads are still running, so copies of the
  // previous game are deleted during use.
  await share('other', names.slice(-1))
  // Waits for the early downloads without checking them, as each may have been served before or
  // after the change.
  await underWay
  // Asks again with the addresses of the first game. They name the friend and the path but not the
  // game, so the one for `299.jar` now leads to the new file.
  const answers = await Promise.all(files.map(get))
  expect([alice, bob].map((side) => side.connection()!.connectionState)).toEqual(['connected', 'connected'])
  expect(answers.at(-1)).toBe('other')
  // The other 299 files must get a proper refusal in words. A request that broke off would give
  // `broken` and fail here.
  expect(answers.slice(0, -1).every((answer) => answer.startsWith('Nobody'))).toBe(true)
})
