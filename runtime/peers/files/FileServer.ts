import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import pLimit from 'p-limit'
import { tryParseUrl } from '#shared/util/tryParseUrl'

export interface FriendFile {
  size: number
  /** Reads the bytes `first` to `last` of a friend's file, both included. */
  read(first: number, last: number): Readable
}

/** @returns undefined if no connected launcher with this id shares the file */
type FindFriendFile = (remoteId: string, path: string) => Promise<FriendFile | undefined>

/** Maximum number of files that are requested from friends at a time. A friend's launcher sends no more at once. */
export const MAX_REQUESTS = 64

/**
 * Serves the files of friends to this machine's downloads by HTTP, and returns its port. Responses wait while the connection to
 * the friend is broken, and end when it ends.
 */
export async function startFileServer(findFile: FindFriendFile): Promise<number> {
  const limit = pLimit(MAX_REQUESTS)
  const server = createServer((request, response) => {
    // Any program on this machine can send any request. An error ends only the response to it.
    limit(() => answer(findFile, request, response)).catch(() => response.destroy())
  })
  await once(server.listen(0, '127.0.0.1'), 'listening')
  return (server.address() as AddressInfo).port
}

async function answer(findFile: FindFriendFile, request: IncomingMessage, response: ServerResponse) {
  // Against DNS rebinding: a web page can point its own domain at this machine, and could then read the responses.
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
  // Reading for a cancelled download would take one of the `MAX_REQUESTS` until the friend answers.
  if (request.socket.destroyed) return
  const source = file.read(first, last)
  response.on('close', () => source.destroy())
  // If the friend's file ends too early, the download notices it.
  await pipeline(source, (bytes: AsyncIterable<Buffer>) => takeOnly(bytes, last - first + 1), response).catch(() => response.destroy())
}

/** Returns the first `length` bytes of a friend's file, even if the friend sends more. */
async function* takeOnly(source: AsyncIterable<Buffer>, length: number) {
  for await (const bytes of source) {
    yield bytes.subarray(0, length)
    length -= bytes.length
    if (length <= 0) return
  }
}
