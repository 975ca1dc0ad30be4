/*
 * Checks that one launcher at most holds a folder, and that every other start hands its arguments
 * over. The starts all run in this process and meet at the socket or pipe that belongs to a fresh
 * folder. Hand-written servers play running launchers that answer late, differently or not at all,
 * and a killed child process leaves the socket of a crash.
 */
import { execFileSync } from 'node:child_process'
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { createServer, type Server, type Socket } from 'node:net'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { isWindows } from '#tests/support/conditions'
import { createTestFolder } from '#tests/support/folders'
import { getAddress, requestSingleInstance } from './singleInstance.ts'

test('a second start hands its arguments to the first', async () => {
  // This subfolder does not exist yet, so the first request also has to create it before it can
  // listen there.
  const folder = join(createTestFolder(), 'data')
  const onSecondStart = vi.fn(() => true)
  expect(await requestSingleInstance(folder, [], onSecondStart)).toBe(true)
  expect(await requestSingleInstance(folder, ['--flag', 'tarq://launcher/é'], vi.fn())).toBe(false)
  expect(onSecondStart.mock.calls).toEqual([[['--flag', 'tarq://launcher/é']]])
})

// The boolean is the expected result: true only where the server closes, which frees the address
// for the next attempt. The silent server costs the full answer timeout, then the remaining
// attempts run out.
test.each<[string, (socket: Socket, server: Server) => void, boolean]>([
  ['is of an older build', (socket) => socket.on('end', () => socket.end('received')), false],
  ['is too busy to answer', () => {}, false],
  ['says that it ends', (socket, server) => socket.on('data', () => (server.close(), socket.end('ending'))), true],
  ['is just ending', (socket, server) => socket.on('data', () => (server.close(), socket.destroy())).on('end', () => socket.end()), true],
])('a launcher that %s is told once, and never gets a second one beside it', async (_name, behave, takesItsPlace) => {
  const folder = createTestFolder()
  let heard = ''
  // With `allowHalfOpen`, the connection stays open after the client has ended its side. Otherwise
  // Node would end it by itself, and the silent launcher would not be silent.
  const server = createServer({ allowHalfOpen: true }, (socket) => {
    socket.on('data', (part) => (heard += part)).on('error', () => {})
    behave(socket, server)
  })
  onTestFinished(() => void server.close())
  await once(server.listen(await getAddress(folder)), 'listening')

  expect(await requestSingleInstance(folder, ['launch'], vi.fn())).toBe(takesItsPlace)
  // Parsing also proves that the message came once: a second copy would follow as another line,
  // which is not valid JSON.
  expect(JSON.parse(heard)).toEqual(['launch'])
})

// Not on Windows, where the pipe of a killed launcher disappears with its process.
test.skipIf(isWindows)('of several starts at once after a crash, exactly one takes the place', async () => {
  // The outcome depends on how the four starts interleave, so one round could pass by luck.
  for (let round = 0; round < 5; round++) {
    const folder = createTestFolder()
    // A killed process leaves its socket file behind.
    const script = `require('net').createServer().listen(process.argv[1], () => process.kill(process.pid, 'SIGKILL'))`
    expect(() => execFileSync(process.execPath, ['-e', script, join(folder, 'instance.sock')])).toThrow()
    expect(existsSync(join(folder, 'instance.sock'))).toBe(true)

    const onSecondStart = vi.fn(() => true)
    const results = await Promise.all([1, 2, 3, 4].map((start) => requestSingleInstance(folder, [`${start}`], onSecondStart)))
    expect(results.filter((isOnlyOne) => isOnlyOne)).toHaveLength(1)
    // All four starts share this mock, as any of them may win. The three others each report to the
    // winner once.
    expect(onSecondStart).toHaveBeenCalledTimes(3)
  }
})
