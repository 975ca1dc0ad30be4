import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import pLimit from 'p-limit'
import { tryParseUrl } from '#shared/util/tryParseUrl'

/** What a friend shares of a file. */
export interface FriendFile {
  size: number
  /** From the first to the last of these bytes. */
  read(first: number, last: number): Readable
}

/** @returns nothing when nobody with this id is there, or shares such a file */
type FindFriendFile = (remoteId: string, path: string) => Promise<FriendFile | undefined>

/** A friend gives so many files at once, and more are not asked for. */
export const MAX_REQUESTS = 64

/**
 * Gives the files of friends to this machine's downloads, as any server of the web does. While the way to a friend is broken,
 * an answer waits; it ends with the connection.
 */
export async function startFileServer(findFile: FindFriendFile): Promise<number> {
  const limit = pLimit(MAX_REQUESTS)
  const server = createServer((request, response) => {
    // Any program of this machine can ask for anything. What fails costs its own answer alone.
    limit(() => answer(findFile, request, response)).catch(() => response.destroy())
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  return (server.address() as AddressInfo).port
}

async function answer(findFile: FindFriendFile, request: IncomingMessage, response: ServerResponse) {
  // A web page can point a name of its own at this machine, and then read the answers as if they were its own.
  if (!/^(localhost|127\.0\.0\.1):\d+$/.test(request.headers.host ?? '')) return response.writeHead(403).end()
  const url = tryParseUrl(`http://localhost${request.url}`)
  if (!url) return response.writeHead(400).end()
  const { pathname, searchParams } = url
  const path = Buffer.from(searchParams.get('path') ?? '', 'base64url')
    .toString()
    .replace(/^\//, '')
  const file = await findFile(/^\/files\/(\w+)$/.exec(pathname)?.[1] ?? '', path)
  if (!file) return response.writeHead(404).end('Nobody who is connected shares this file')

  const { size } = file
  const range = /^bytes=(\d+)-(\d*)$/.exec(request.headers.range ?? '')
  const first = Number(range?.[1] ?? 0)
  const last = Math.min(Number(range?.[2] || size - 1), size - 1)
  if (range && first > last) return response.writeHead(416, { 'content-range': `bytes */${size}` }).end()
  const headers = { 'content-length': last - first + 1, 'accept-ranges': 'bytes', 'content-type': 'application/octet-stream' }
  const partHeaders = range && { 'content-range': `bytes ${first}-${last}/${size}` }
  response.writeHead(range ? 206 : 200, { ...headers, ...partHeaders })
  if (request.method === 'HEAD' || size === 0) return response.end()
  // Whoever has given up must not keep a place for as long as the friend is silent.
  if (request.socket.destroyed) return
  const source = file.read(first, last)
  response.on('close', () => source.destroy())
  // The download tells the user of a file that ends too soon.
  await pipeline(source, (bytes: AsyncIterable<Buffer>) => takeOnly(bytes, last - first + 1), response).catch(() => response.destroy())
}

/** Ends after so many bytes, whatever the other side still sends. */
async function* takeOnly(source: AsyncIterable<Buffer>, length: number) {
  for await (const bytes of source) {
    yield bytes.subarray(0, length)
    length -= bytes.length
    if (length <= 0) return
  }
}
