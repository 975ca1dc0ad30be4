import type { ServerResponse } from 'node:http'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { setTimeout } from 'node:timers/promises'

const PIECE = 256 * 1024

export interface WorldAnswer {
  status?: number
  headers?: Record<string, string>
  body?: Buffer | string
  /** Delay of the test server's answer, in ms. `Infinity` means that it never comes. */
  delay?: number
  /** Number of bytes of the body after which the test server breaks the connection. */
  cutAfter?: number
}

export const json = (value: unknown, status = 200): WorldAnswer => ({
  status,
  headers: { 'content-type': 'application/json' },
  body: JSON.stringify(value),
})

/** Writes an answer of the test internet. Supports range requests, like a file server. */
export async function writeAnswer(response: ServerResponse, answer: WorldAnswer, range?: string) {
  if (answer.delay === Infinity) return
  if (answer.delay) await setTimeout(answer.delay)
  const whole = Buffer.isBuffer(answer.body) ? answer.body : Buffer.from(answer.body ?? '')
  let status = answer.status ?? 200
  const headers: Record<string, string | number> = { 'accept-ranges': 'bytes', ...answer.headers }
  let body = whole

  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(range ?? '') ?? []
  if (status === 200 && (first || last)) {
    const start = first ? Number(first) : Math.max(0, whole.length - Number(last))
    const end = first && last ? Math.min(Number(last), whole.length - 1) : whole.length - 1
    status = start <= end ? 206 : 416
    headers['content-range'] = start <= end ? `bytes ${start}-${end}/${whole.length}` : `bytes */${whole.length}`
    body = whole.subarray(start, end + 1)
  }

  // By the HTTP standard, answers with these statuses have no body and no length.
  if (status !== 204 && status !== 304) headers['content-length'] = body.length
  response.writeHead(status, headers)
  if (answer.cutAfter !== undefined && answer.cutAfter < body.length) {
    response.write(body.subarray(0, answer.cutAfter), () => response.destroy())
  } else if (body.length <= PIECE) {
    response.end(body)
  } else {
    // Writing fails if the client closes the connection early.
    await pipeline(Readable.from(slice(body)), response).catch(() => {})
  }
}

/** Splits a large body. If it was encrypted as a whole, the test server would be busy even after the client has left. */
function* slice(body: Buffer) {
  for (let start = 0; start < body.length; start += PIECE) yield body.subarray(start, start + PIECE)
}
