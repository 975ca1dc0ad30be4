/*
 * Runs the presence service against a local imitation of Discord's client, over a real socket or
 * pipe. The imitation answers the handshake and each command, and keeps the activity texts for the
 * test to compare. One service instance lives through a switched-off setting, a connection, a
 * restart of the server and a final switch-off.
 */
import { createServer, type Socket } from 'node:net'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { Settings } from '#shared/state/Settings'
import { isWindows } from '#tests/support/conditions'
import { createTestApp } from '#tests/support/createTestApp'
import { createTestFolder } from '#tests/support/folders'
import { ServiceStateManager } from '../../core/state/ServiceStateManager.ts'
import { PresenceService } from './PresenceService.ts'

afterEach(() => void vi.unstubAllEnvs())

/** Starts a server like Discord's client, which records the activities that it receives. */
async function startDiscord(folder: string) {
  const activities: string[] = []
  const sockets = new Set<Socket>()
  const answer = (socket: Socket, value: object) => {
    const text = Buffer.from(JSON.stringify(value))
    // The header is two 32-bit little-endian numbers, the second being the length of the body in
    // bytes.
    const head = Buffer.alloc(8)
    head.writeUInt32LE(1, 0)
    head.writeUInt32LE(text.length, 4)
    socket.write(Buffer.concat([head, text]))
  }
  const server = createServer((socket) => {
    sockets.add(socket)
    socket.on('error', () => {})
    socket.on('data', (data) => {
      const message = JSON.parse(data.subarray(8).toString())
      // Only the handshake carries a client id. The answer has to name a user, as the service
      // sends nothing without one.
      if (message.client_id) return answer(socket, { cmd: 'DISPATCH', evt: 'READY', data: { user: { id: '1' }, config: {} } })
      activities.push(message.args?.activity?.details)
      // The nonce is sent back so that the client can match the answer to its request.
      answer(socket, { cmd: message.cmd, nonce: message.nonce, data: {} })
    })
  })
  await new Promise<void>((resolve) => server.listen(join(isWindows ? '\\\\?\\pipe' : folder, 'discord-ipc-0'), resolve))
  const stop = () => {
    // The server's close only completes once its connections have ended, so they are destroyed
    // first.
    for (const socket of sockets) socket.destroy()
    return new Promise<void>((resolve) => server.close(() => resolve()))
  }
  return { activities, sockets, stop }
}

test('Discord hears what the user does, also after it was started again, and nothing once it is switched off', async () => {
  const folder = createTestFolder()
  vi.stubEnv('XDG_RUNTIME_DIR', folder)
  const { app } = createTestApp()
  const settings = new ServiceStateManager(app).registerStatic(Object.assign(new Settings(), { discordPresence: false }), 'settings')
  const service = new PresenceService(app, settings, '123')

  const first = await startDiscord(folder)
  await service.setActivity('not yet')
  expect(first.sockets.size).toBe(0)
  settings.discordPresenceSet(true)
  await service.setActivity('Viewing Mods')
  expect(first.activities).toEqual(['Viewing Mods'])

  await first.stop()
  await service.setActivity('nobody hears this')
  const second = await startDiscord(folder)
  // The service may still hold the ended connection, so an attempt can fail until it is forgotten.
  // Repeats may send the text twice, hence toContain.
  await vi.waitFor(async () => {
    await service.setActivity('Browsing Modrinth')
    expect(second.activities).toContain('Browsing Modrinth')
  })
  settings.discordPresenceSet(false)
  // The service closes its client asynchronously, so the server's sockets end a little later.
  await vi.waitFor(() => expect([...second.sockets].every((socket) => socket.destroyed)).toBe(true))
  await second.stop()
})
