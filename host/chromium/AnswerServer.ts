import { randomUUID } from 'node:crypto'
import { EventEmitter, once } from 'node:events'
import { createReadStream, ReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import type { Server as Port } from 'node:net'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { joinSignals } from '#shared/util/joinSignals'
import type { PageResponse } from '../DesktopHost.ts'
import { LASTING_HOST, OFFER_DOMAIN } from './answerPort.ts'

/** Time, in ms, within which the browser has to fetch an answer from this server. */
const OFFER_TIMEOUT = 60_000
/** Number of host names for answers: the browser opens only six connections to each, and slow answers would block the others. */
const OFFER_HOSTS = 16

/**
 * Sends long answers to the browser as streams. The browser's control channel takes an answer only whole and as text: that blocks
 * all windows, and breaks from 100 MB on.
 */
export class AnswerServer {
  private readonly answers = new Map<string, PageResponse>()
  /** Emits an answer's name when the browser fetches it. There may be hundreds of listeners, as pages show hundreds of pictures. */
  private readonly taken = new EventEmitter().setMaxListeners(0)
  private offers = 0

  private constructor(
    private readonly server: Server,
    private readonly lastingFiles: string,
    private readonly readLasting: (url: string) => Promise<PageResponse>,
  ) {
    server.on('request', (request, response) => void this.answer(request, response))
  }

  /**
   * Starts the server for long answers to the browser.
   * @param lastingFiles URL prefix of all files that never change
   * @param readLasting reads such a file
   */
  static async start(port: Port, lastingFiles: string, readLasting: (url: string) => Promise<PageResponse>): Promise<AnswerServer> {
    const server = createServer().listen(port)
    await once(server, 'listening')
    return new AnswerServer(server, lastingFiles, readLasting)
  }

  /**
   * Lets the browser fetch an answer once, at an address that other programs cannot guess. Rejects after a timeout.
   * @param lead redirects the browser to the address
   */
  async offer(answer: PageResponse, lead: (url: string) => Promise<void>, signal: AbortSignal): Promise<void> {
    const name = randomUUID()
    this.answers.set(name, { ...answer, headers: { ...answer.headers, 'cache-control': 'no-store' } })
    const late = new AbortController()
    const timer = setTimeout(() => late.abort(), OFFER_TIMEOUT).unref()
    try {
      const taken = once(this.taken, name, { signal: joinSignals(signal, late.signal) })
      await Promise.all([taken, lead(`http://host${this.offers++ % OFFER_HOSTS}.${OFFER_DOMAIN}/${name}`)])
    } finally {
      clearTimeout(timer)
      this.answers.delete(name)
    }
  }

  /** The address at which the browser caches this file, and a script's compiled form, if the file never changes. */
  findLasting(url: string): string | undefined {
    return url.startsWith(this.lastingFiles) ? `http://${LASTING_HOST}/${encodeURIComponent(url)}` : undefined
  }

  close() {
    this.server.close()
    this.server.closeAllConnections()
  }

  private async takeAnswer(path: string): Promise<PageResponse | undefined> {
    const name = path.slice(1)
    const url = decodeURIComponent(name)
    if (url.startsWith(this.lastingFiles)) {
      const answer = await this.readLasting(url)
      return answer.status === 200 ? { ...answer, headers: { ...answer.headers, 'cache-control': 'max-age=31536000, immutable' } } : answer
    }
    const answer = this.answers.get(name)
    if (this.answers.delete(name)) this.taken.emit(name)
    return answer
  }

  private async answer(request: IncomingMessage, response: ServerResponse) {
    let answer: PageResponse | undefined
    try {
      answer = await this.takeAnswer(request.url!)
      if (!answer) {
        response.writeHead(404).end()
        return
      }
      const { status, headers, body } = await takePart(answer, request.headers.range)
      response.writeHead(status, headers)
      await pipeline(body, response)
    } catch {
      // The page no longer wants the answer, or its source broke off: either way the browser sees an incomplete answer.
      response.destroy()
      if (answer?.body instanceof Readable) answer.body.destroy()
    }
  }
}

/** Reads only the requested range of a file: video and audio players jump back and forth. */
async function takePart({ status, headers, body }: PageResponse, range = '') {
  if (!(body instanceof ReadStream) || status !== 200) {
    return { status, headers, body: body instanceof Readable ? body : Readable.from([body ?? '']) }
  }
  const { size } = await stat(body.path)
  const [, first, last] = /^bytes=(\d+)-(\d*)$/.exec(range) ?? []
  if (!first) return { status, headers: { ...headers, 'accept-ranges': 'bytes', 'content-length': `${size}` }, body }

  body.destroy()
  const start = Number(first)
  const end = last ? Math.min(Number(last), size - 1) : size - 1
  if (start > end) return { status: 416, headers: { ...headers, 'content-range': `bytes */${size}` }, body: Readable.from([]) }
  return {
    status: 206,
    headers: { ...headers, 'content-length': `${end - start + 1}`, 'content-range': `bytes ${start}-${end}/${size}` },
    body: createReadStream(body.path, { start, end }),
  }
}
