/*
 * Checks the status query, the channel beneath it and the service above it against real servers on
 * the local machine. Each test passes `serve` a function that decides how the server treats a
 * connection, from a proper answer to silence or random bytes. `frame` and `statusFrame` build the
 * server's packets by hand, independently of the packet classes under test. Servers and other
 * leftovers are registered in `closers`, which run after each test.
 */
import { once } from 'node:events'
import { createServer, Socket, type AddressInfo } from 'node:net'
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { createTestApp } from '#tests/support/createTestApp'
import { ServerStatusService } from '../../instances/ServerStatusService.ts'
import { ByteBuffer } from '../bytes/ByteBuffer.ts'
import { queryStatus } from './queryStatus.ts'
import { createChannel, Handshake, Ping, Pong, ServerQuery, ServerStatus } from './statusPackets.ts'

/**
 * The description has characters of two and four bytes, so a length counted in characters would be
 * wrong.
 */
const STATUS = { version: { name: '1.20.4', protocol: 765 }, players: { max: 20, online: 3 }, description: { text: 'Wörld 😀' }, favicon: '' }

const closers: (() => void)[] = []
// `splice(0)` empties the list while handing it over, so no closer runs again after a later test.
afterEach(() => closers.splice(0).forEach((close) => close()))
/**
 * Keeps the reports out of the terminal, and records them for the test of damaged packets.
 */
const errorLog = vi.spyOn(console, 'error')
beforeAll(() => void errorLog.mockImplementation(() => {}))

/**
 * Starts a server on a free port that the system picks. The sockets are returned too, so that
 * tests can count the connections and see them end.
 */
async function serve(answer: (socket: Socket) => unknown) {
  const sockets: Socket[] = []
  // With `allowHalfOpen`, the server's side stays open when the launcher ends its own, unless
  // `answer` closes it. Some tests need exactly that.
  const server = createServer({ allowHalfOpen: true }, (socket) => {
    // Without an error listener, a reset connection would end the process. `resume` lets the data
    // flow even if nobody reads it, since otherwise the socket would not notice the end.
    sockets.push(socket.on('error', () => {}).resume())
    answer(socket)
  }).listen(0, '127.0.0.1')
  await once(server, 'listening')
  closers.push(() => {
    server.close()
    // `server.close` only stops new connections; open ones have to be destroyed one by one.
    for (const socket of sockets) socket.destroy()
  })
  return { host: '127.0.0.1', port: (server.address() as AddressInfo).port, sockets }
}

/**
 * Puts the length in front of id and body: id 1 with 8 bytes gives `09 01` and then the body. The
 * length does not count itself.
 */
function frame(id: number, body: Uint8Array | number[] = []): Buffer {
  const packet = new ByteBuffer().writeVarint32(id).append(body).flip()
  return Buffer.from(new ByteBuffer().writeVarint32(packet.remaining()).append(packet).flip().toBuffer())
}

function statusFrame(text: string): Buffer {
  const bytes = Buffer.from(text)
  return frame(0, new Uint8Array(new ByteBuffer().writeVarint32(bytes.length).append(bytes).flip().toBuffer()))
}

const GOOD_STATUS = statusFrame(JSON.stringify(STATUS))

const inOnePiece = (bytes: Buffer) => [bytes]
const byteByByte = (bytes: Buffer) => [...bytes].map((byte) => Buffer.of(byte))

/** Stand-in for a game server: answers with the status, and with the time of the ping. */
function answerWell(socket: Socket, cut = inOnePiece) {
  // Collects everything received, because one chunk may hold several messages or only a part of
  // one.
  let received = Buffer.alloc(0)
  socket.on('data', async (chunk) => {
    received = Buffer.concat([received, chunk])
    // The ping comes last. It has 8 bytes, after its length and id.
    const isPing = received.at(-10) === 9 && received.at(-9) === 1
    const answer = isPing ? frame(1, received.subarray(-8)) : GOOD_STATUS
    // `01 00` is the status query: length 1, id 0. Before it, for instance after the handshake
    // alone, there is nothing to answer.
    if (!isPing && !received.subarray(-2).equals(Buffer.from([1, 0]))) return
    for (const piece of cut(answer)) {
      socket.write(piece)
      // The pause makes it likely that the pieces arrive as separate chunks.
      await new Promise((resolve) => setTimeout(resolve, 1))
    }
  })
}

/** Stand-in for a game server that also closes the connection when the launcher does. */
function serveWell(socket: Socket, cut = inOnePiece) {
  answerWell(socket, cut)
  // `disconnect` waits until both sides are closed, so without this the query would run into its
  // deadline.
  socket.on('end', () => socket.end())
}

test('a server tells its status, wherever the network cuts it', async () => {
  const whole = await serve(serveWell)
  const status = await queryStatus(whole)
  expect(status).toEqual({ ...STATUS, ping: expect.any(Number) })
  expect(status.ping).toBeGreaterThanOrEqual(0)
  expect(status.ping).toBeLessThan(5000)

  // With id and text length, the status takes 128 bytes. Its length is therefore written in two
  // bytes, `80 01`, and even these arrive separately.
  const single = await serve((socket) => serveWell(socket, byteByByte))
  expect(await queryStatus(single)).toMatchObject(STATUS)
})

test('messages have the form of the protocol', async () => {
  const received: Buffer[] = []
  const { host, port } = await serve((socket) => socket.on('data', (chunk) => received.push(chunk)).on('end', () => socket.end()))
  const channel = createChannel()
  // Does nothing on a channel that was never connected. Waiting for a close here would hang.
  await channel.disconnect()
  await channel.listen({ host, port, keepalive: true })
  const handshake = new Handshake()
  await channel.send(handshake, { protocolVersion: 498, serverAddress: 'localhost', serverPort: 25565, nextState: 1 })
  // The channel is still in the handshake state, for which `Ping` has no id. The promise rejects,
  // and the bytes compared below show that nothing was sent.
  const unknown = channel.send(new Ping())
  await expect(unknown).rejects.toThrow(/^Cannot find coder for message. {"time":\d+}$/)
  channel.state = 'status'
  await channel.send(new ServerQuery())
  await channel.send(new Ping(), { time: 258n })
  await channel.disconnect()
  // The handshake is `10` for 16 bytes, id `00`, `f203` for 498, `09` for the length of the host,
  // the host, `63dd` for port 25565, and `01` for the next state. Then come the query and the
  // ping, with 258 as `0102` in 8 bytes.
  expect(Buffer.concat(received).toString('hex')).toBe(`1000f20309${Buffer.from('localhost').toString('hex')}63dd01` + '0100' + '09010000000000000102')
  expect(channel.ready).toBe(false)
  // This check comes before the asynchronous part of `send`, so the error is thrown directly
  // rather than as a rejection.
  expect(() => channel.send(new Ping())).toThrow("Cannot write if the connection isn't writable!")
})

test('packets are taken out of the stream one by one; unknown and damaged ones are passed over', async () => {
  const { host, port } = await serve((socket) => {
    // One write holds an unknown id, a packet of length 0, a status with broken JSON, a good
    // status and the answer to a ping.
    socket.write(Buffer.concat([frame(99, [1, 2]), Buffer.of(0), statusFrame('{'), GOOD_STATUS, frame(1, [0, 0, 0, 0, 0, 0, 0, 5])]))
  })
  const channel = createChannel()
  closers.push(() => channel.connection.destroy())
  // The server writes at once, so the state and the listeners have to be set before connecting. In
  // the handshake state, these ids would be unknown.
  channel.state = 'status'
  const statuses: unknown[] = []
  channel.onPacket(ServerStatus, ({ status }) => statuses.push(status))
  const pong = new Promise((resolve) => channel.oncePacket(Pong, resolve))
  await channel.listen({ host, port })
  expect(await pong).toEqual({ ping: 5n })
  // The broken status is still delivered, but without its field. The pong was last in the stream,
  // so both statuses have arrived by now.
  expect(statuses).toEqual([undefined, STATUS])
  // The decoding error takes two calls, one for the message and one for the error itself. The
  // empty packet is not reported.
  expect(errorLog.mock.calls.map(([line]) => String(line))).toEqual([
    'Unknown packet 99 : 0102.',
    'Exception during reciving packet [0]ServerStatus',
    expect.stringContaining('SyntaxError'),
  ])
})

// Each row has a name, a pattern for the expected error and the server's behavior. Where the
// server hangs up after the status, two errors are possible, depending on whether the launcher
// notices before or after it sends the ping.
test.each<[string, string, (socket: Socket) => unknown]>([
  ['says nothing', 'Timeout', () => {}],
  ['stops within its status', 'Timeout', (socket) => socket.write(GOOD_STATUS.subarray(0, 20))],
  ['never answers the ping', 'Timeout', (socket) => socket.write(GOOD_STATUS)],
  ['never ends the connection', 'Timeout', answerWell],
  ['hangs up at once', 'closed', (socket) => socket.end()],
  ['hangs up after the status', "isn't writable|closed", (socket) => socket.end(GOOD_STATUS)],
  ['sends a status that is no JSON', 'no status', (socket) => socket.write(statusFrame('{'))],
  ['speaks another protocol', 'too long', (socket) => socket.write(Buffer.alloc(5, 0xff))],
])('a server that %s ends in an error, and the connection with it', async (_what, message, answer) => {
  const { sockets, ...server } = await serve(answer)
  // The timeout of 30 ms sets a deadline of 300 ms for the whole query, which ends the cases where
  // the server stays silent.
  await expect(queryStatus(server, { timeout: 30 })).rejects.toThrow(new RegExp(message, 'i'))
  // The server learns of the end slightly later than the query rejects, so the check is repeated
  // for a while.
  await expect.poll(() => sockets.every((socket) => socket.readableEnded || socket.destroyed)).toBe(true)
})

test('rubbish does no harm', async () => {
  let seed = 1
  // A fixed seed makes the bytes the same in every run of the test, while each of the 30
  // connections gets the next part of the sequence.
  const random = () => (seed = (seed * 48271) % 2147483647)
  const server = await serve((socket) => socket.end(Buffer.from(Array.from({ length: 3000 }, () => random() >> 8))))
  for (let run = 0; run < 30; run++) await expect(queryStatus(server, { timeout: 50 })).rejects.toThrow()
})

test('pages get a status in any case, and the versions that speak a protocol', async () => {
  const { app } = createTestApp()
  const service = new ServerStatusService(app)
  await service.initialize()
  const { host, port, sockets } = await serve(serveWell)
  expect(await service.pingServer({ host, port, protocol: 765 })).toMatchObject(STATUS)
  // The first attempt succeeded, so no further connection was opened.
  expect(sockets).toHaveLength(1)
  // No server listens on this port. One that was just closed could be used by another test.
  expect(await service.pingServer({ host, port: 1 })).toEqual({
    version: { name: 'server.unknown', protocol: -1 },
    players: { max: -1, online: -1 },
    description: 'serverStatus.refuse',
    favicon: '',
    ping: -1,
  })
  const connect = vi.spyOn(Socket.prototype, 'connect')
  closers.push(() => connect.mockRestore())
  const failures: [Error, string][] = [
    [new Error('Connection timeout.'), 'serverStatus.timeout'],
    [Object.assign(new Error(), { code: 'ETIMEOUT' }), 'serverStatus.timeout'],
    [Object.assign(new Error(), { code: 'ENOTFOUND' }), 'serverStatus.nohost'],
    [Object.assign(new Error(), { code: 'EHOSTUNREACH' }), 'serverStatus.refuse'],
  ]
  for (const [error, description] of failures) {
    // Fails the way a real socket does, with an error event after `connect`. It has to be a
    // `function`, because `this` is the socket.
    connect.mockImplementation(function (this: Socket) {
      return this.destroy(error)
    })
    expect(await service.pingServer({ host })).toMatchObject({ description })
  }
  // Without a port, the game's usual one is used.
  expect(connect).toHaveBeenLastCalledWith(expect.objectContaining({ host, port: 25565 }))

  expect(await service.getProtocolVersion('1.14.4')).toBe(498)
  expect(await service.getAcceptMinecraftVersion(765)).toEqual(['1.20.3', '1.20.4'])
  expect(await service.getAcceptMinecraftVersion(-5)).toBeUndefined()
})

test('every attempt has a connection of its own', async () => {
  let attempts = 0
  const server = await serve((socket) => (++attempts < 3 ? socket.destroy() : serveWell(socket)))
  // The server drops the first two connections. Two retries after the first attempt are just
  // enough to reach the third.
  expect(await queryStatus(server, { retryTimes: 2 })).toMatchObject(STATUS)
  // Counting from -9 keeps every attempt below 3, so all fail. One retry makes two attempts, which
  // leads to -7.
  attempts = -9
  await expect(queryStatus(server, { retryTimes: 1 })).rejects.toThrow()
  expect(attempts).toBe(-7)
})
