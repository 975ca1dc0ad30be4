import { once } from 'node:events'
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo, Socket } from 'node:net'
import { setTimeout as sleep } from 'node:timers/promises'
import { onTestFinished } from 'vitest'

const PIECE = 64 * 1024

/** Starts a file server that can simulate network failures. It ends with the test. */
export async function startShakyServer(files: Record<string, Buffer>) {
  /** Names of the files that were requested from their first byte. */
  const asked: string[] = []
  const sockets = new Set<Socket>()
  const dead = new Set<Socket>()
  let hangUps = 0
  const server = createServer(async ({ url, method, headers, socket }, response) => {
    const file = files[url!.slice(1)] ?? Buffer.alloc(0)
    const [, first, last] = /(\d+)-(\d*)/.exec(headers.range ?? '') ?? []
    const [start, end] = [Number(first ?? 0), Number(last || file.length - 1)]
    const status = headers.range ? { 'content-range': `bytes ${start}-${end}/${file.length}` } : {}
    if (dead.has(socket)) return
    if (method === 'GET' && hangUps-- > 0) return void socket.destroy()
    response.writeHead(headers.range ? 206 : 200, { 'accept-ranges': 'bytes', 'content-length': end + 1 - start, ...status })
    if (method === 'GET' && !headers.range) asked.push(url!.slice(1))
    if (method === 'GET') await send(response, file.subarray(start, end + 1))
    if (!dead.has(socket)) response.end()
  })

  async function send(response: ServerResponse, content: Buffer) {
    for (let start = 0; start < content.length && !dead.has(response.socket!) && !response.destroyed; start += PIECE) {
      response.write(content.subarray(start, start + PIECE))
      await sleep(10)
    }
  }

  server.on('connection', (socket) => sockets.add(socket))
  await once(server.listen(0, '127.0.0.1'), 'listening')
  const { port } = server.address() as AddressInfo
  const end = () => void server.close().closeAllConnections()
  onTestFinished(end)
  return {
    url: `http://127.0.0.1:${port}/`,
    asked,
    /** Closes all connections, and accepts new ones only after the given time, in ms, like a server that restarts. */
    async vanish(duration: number) {
      end()
      await sleep(duration)
      await once(server.listen(port, '127.0.0.1'), 'listening')
    },
    /** Closes the connections of the next requests, like a server that closes idle connections. */
    hangUp: (requests: number) => void (hangUps = requests),
    /** Stops sending on all current connections, without closing them, like a broken network. */
    abandon: () => sockets.forEach((socket) => dead.add(socket)),
  }
}
