import { once } from 'node:events'
import type { AddressInfo } from 'node:net'
import { WebSocketServer, type WebSocket } from 'ws'

/** Starts a stand-in for the server of players' groups. It forwards each text message to all other clients with the same path. */
export async function startGroupService(host = '127.0.0.1', port = 0) {
  const server = new WebSocketServer({ port, host })
  const groups = new Map<string, Set<WebSocket>>()
  server.on('connection', (socket, { url = '' }) => {
    const group = groups.get(url) ?? new Set()
    groups.set(url, group.add(socket))
    socket.on('message', (message) => group.forEach((other) => other !== socket && other.send(`${message}`)))
    socket.on('close', () => group.delete(socket))
  })
  await once(server, 'listening')
  const interrupt = () => server.clients.forEach((client) => client.terminate())
  return {
    address: `ws://${host}:${(server.address() as AddressInfo).port}`,
    /** Closes the connections of all clients, to simulate a network failure. */
    interrupt,
    close() {
      interrupt()
      server.close()
    },
  }
}
