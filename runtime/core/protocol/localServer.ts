import { once } from 'node:events'
import { createServer, type IncomingMessage, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { isSystemError } from '../../files/presence.ts'
import type { LauncherProtocolHandler, ProtocolAnswer } from './LauncherProtocolHandler.ts'

/** The names under which programs of this machine may address the server. */
const LOCAL_HOST = /^(localhost|127\.0\.0\.1|\[::1\])(:\d+)?$/i

/** Lets programs outside the launcher, such as the browser after a login or the game, reach the launcher's routes. */
export function createLocalServer(protocol: LauncherProtocolHandler): Server {
  return createServer(async (request, response) => {
    try {
      const { status, headers, body } = await answer(protocol, request)
      response.writeHead(status, headers)
      if (body instanceof Readable) await pipeline(body, response)
      else response.end(body)
    } catch {
      if (response.headersSent) response.destroy()
      else response.writeHead(500).end()
    }
  })
}

async function answer(protocol: LauncherProtocolHandler, request: IncomingMessage): Promise<ProtocolAnswer> {
  const { method, url: target = '/', headers } = request
  // A web page can point a name of its own at this machine, and then read the answers as if they were its own.
  if (!LOCAL_HOST.test(headers.host ?? '')) return { status: 403, headers: {} }
  // Any other form names a host, which would make this server an open proxy.
  if (!/^\/(?!\/)/.test(target)) return { status: 400, headers: {} }
  const url = new URL(target, 'tarq://launcher')
  // Every web page can send a request here, and none may choose which page gets the launcher's services.
  if (url.pathname === '/app') return { status: 404, headers: {} }
  return protocol.handle({ method, url, headers: headers as Record<string, string>, body: request })
}

/** Makes the server listen, for this machine only, on the first free port of a series; on any free one when all are taken. */
export async function listen(server: Server, port: number, nextPort: (port: number) => number): Promise<number> {
  while (port <= 65535 && !(await tryToListen(server, port))) port = nextPort(port)
  if (!server.listening) await tryToListen(server, 0)
  return (server.address() as AddressInfo).port
}

async function tryToListen(server: Server, port: number): Promise<boolean> {
  try {
    await once(server.listen(port, '127.0.0.1'), 'listening')
    return true
  } catch (error) {
    // Windows reserves ranges of ports for itself and refuses them with EACCES.
    if (isSystemError(error, 'EADDRINUSE', 'EACCES')) return false
    throw error
  }
}
