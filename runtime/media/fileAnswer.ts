import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import type { ProtocolContext } from '../protocol/LauncherProtocolHandler.ts'

/** Players ask for "all from here on"; a window takes an answer only as a whole, so a long film must come in pieces. */
const MAX_SLICE = 4 * 1024 * 1024

/** Answers a request with a file, or with the part of it that the request asks for. */
export async function answerWithFile({ request, response }: ProtocolContext, path: string, contentType?: string) {
  const { size } = await stat(path)
  if (contentType) response.headers['content-type'] = contentType
  response.headers['accept-ranges'] = 'bytes'

  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(request.headers.range ?? '') ?? []
  if (!from && !to) {
    response.status = 200
    response.body = createReadStream(path)
    return
  }
  const start = from ? Number(from) : Math.max(0, size - Number(to))
  if (start >= size) {
    response.status = 416
    response.headers['content-range'] = `bytes */${size}`
    return
  }
  const end = Math.min(from && to ? Number(to) : size - 1, start + MAX_SLICE - 1, size - 1)
  response.status = 206
  response.headers['content-range'] = `bytes ${start}-${end}/${size}`
  response.body = createReadStream(path, { start, end })
}
