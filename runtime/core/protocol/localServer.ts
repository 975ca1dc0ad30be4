import { once } from 'node:events'
import { createServer, type IncomingMessage, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { isSystemError } from '../../files/presence.ts'
import type { LauncherProtocolHandler, ProtocolAnswer } from './LauncherProtocolHandler.ts'

/** The only accepted values of the `Host` header, as local programs send them. */
const LOCAL_HOST = /^(localhost|127\.0\.0\.1|\[::1\])(:\d+)?$/i

/** Other local programs reach the launcher by this server, such as the browser after a sign-in, or the game. */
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
  // Protection from DNS rebinding: a website can point its own domain to this machine, and could then read the answers.
  if (!LOCAL_HOST.test(headers.host ?? '')) return { status: 403, headers: {} }
  // The target has to be a path. With a host in it, this server would be an open proxy.
  if (!/^\/(?!\/)/.test(target)) return { status: 400, headers: {} }
  const url = new URL(target, 'tarq://launcher')
  // The route "/app" opens a launcher page, which can call the services. Any website could request that.
  if (url.pathname === '/app') return { status: 404, headers: {} }
  return protocol.handle({ method, url, headers: headers as Record<string, string>, body: request })
}

/** Listens on 127.0.0.1, on the first free port of a series, or on any free port if all are taken. */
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
    // Windows reserves ranges of ports and refuses them with EACCES.
    if (isSystemError(error, 'EADDRINUSE', 'EACCES')) return false
    throw error
  }
}
