import { createReadStream, ReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { STATUS_CODES } from 'node:http'
import { addAbortSignal, Readable } from 'node:stream'
import { buffer } from 'node:stream/consumers'
import type { Protocol } from 'puppeteer-core'
import type { PageRequest, PageRequestHandler, PageResponse } from '../DesktopHost.ts'
import type { AnswerServer } from './AnswerServer.ts'
import type { Browser } from './Browser.ts'
import type { ChromiumWindows } from './ChromiumWindows.ts'
import { watchRequest } from './watchRequest.ts'

/** Up to this length, in bytes, an answer is faster over the control channel than over a connection of its own. */
const SHORT_ANSWER = 100_000

/** Headers about the original connection and compression. The browser gets the bytes uncompressed, over another connection. */
const TRANSPORT_HEADERS = ['connection', 'content-encoding', 'keep-alive', 'transfer-encoding']

/** Answers all http and https requests of pages in the main process. The browser itself contacts no server. */
export class PageRequests {
  constructor(
    private readonly browser: Browser,
    private readonly windows: ChromiumWindows,
    private readonly answers: AnswerServer,
    private readonly getHandler: () => PageRequestHandler,
  ) {}

  /** After this call no request leaves the browser, so it has to come before the first window opens. */
  async start() {
    const { connection } = this.browser
    connection.on('Fetch.requestPaused', async (event: Protocol.Fetch.RequestPausedEvent) => {
      const work = new AbortController()
      const stopWatching = watchRequest(connection, event.requestId, () => work.abort())
      try {
        await this.answer(event, work.signal)
      } catch {
        work.abort()
        // The page gets a network error. If the page has been closed, this fails.
        await this.refuse(event, 'Failed').catch(() => {})
      } finally {
        stopWatching()
      }
    })
    await connection.send('Fetch.enable', { patterns: [{ urlPattern: 'http://*' }, { urlPattern: 'https://*' }] })
  }

  private async answer(event: Protocol.Fetch.RequestPausedEvent, signal: AbortSignal) {
    if (!(await this.isWanted(event))) return this.refuse(event, 'Aborted')
    // The browser usually has files that never change in its cache.
    const lastingUrl = this.answers.findLasting(event.request.url)
    if (lastingUrl) return this.redirect(event, lastingUrl)
    const request = { ...toPageRequest(event.request), isFromWindow: this.windows.all.has(event.frameId), signal }
    const own = this.answerMessages(event) ?? this.answerIcon(event)
    const answer = own ?? answerPreflight(request) ?? (await this.getHandler()(request))
    // An answer that is no longer read would keep its file or connection open. A reader still gets the stream's errors.
    if (answer.body instanceof Readable)
      addAbortSignal(
        signal,
        answer.body.on('error', () => {}),
      )
    await this.send(event, { ...answer, headers: getOwnHeaders(answer.headers) }, signal)
  }

  /** Whether the page may load the requested address. */
  private async isWanted({ frameId, resourceType, request }: Protocol.Fetch.RequestPausedEvent): Promise<boolean> {
    if (this.windows.refused.has(frameId)) return false
    if (resourceType !== 'Document') return true
    // Frames within a page may load any address.
    const window = await this.windows.find(frameId)
    return window?.mayGoTo(request.url) ?? true
  }

  private answerMessages({ frameId, request }: Protocol.Fetch.RequestPausedEvent): PageResponse | undefined {
    const messages = this.windows.all.get(frameId)?.page.getOffered(request.url)
    return messages ? { status: 200, headers: { 'cache-control': 'no-store' }, body: messages } : undefined
  }

  /** The window's icon, which the browser shows in the title bar and on the taskbar, unless the page names another one. */
  private answerIcon({ frameId, request }: Protocol.Fetch.RequestPausedEvent): PageResponse | undefined {
    const icon = this.windows.all.get(frameId)?.options.icon
    if (!icon || new URL(request.url).pathname !== '/favicon.ico') return undefined
    return { status: 200, headers: { 'cache-control': 'no-store' }, body: createReadStream(icon) }
  }

  private async send(event: Protocol.Fetch.RequestPausedEvent, answer: PageResponse, signal: AbortSignal) {
    const { requestId, request, frameId } = event
    const { status, headers, body } = answer
    if (request.headers.Range || (await getLength(answer)) > SHORT_ANSWER) {
      return this.answers.offer(answer, (url) => this.redirect(event, url), signal)
    }
    const bytes = body instanceof Readable ? await buffer(body) : Buffer.from((body as string | Uint8Array) ?? '')
    await this.windows.whenPrepared(frameId)
    await this.browser.connection.send('Fetch.fulfillRequest', {
      requestId,
      responseCode: status,
      // The browser needs a text for each status. Some large services use status codes that Node has no text for.
      responsePhrase: STATUS_CODES[status] ?? 'Other',
      responseHeaders: Object.entries(headers).map(([name, value]) => ({ name, value })),
      body: bytes.toString('base64'),
    })
  }

  /** Makes the browser load the answer from another URL, without the page noticing. */
  private async redirect({ requestId, frameId }: Protocol.Fetch.RequestPausedEvent, url: string) {
    await this.windows.whenPrepared(frameId)
    await this.browser.connection.send('Fetch.continueRequest', { requestId, url, method: 'GET' })
  }

  private async refuse({ requestId }: Protocol.Fetch.RequestPausedEvent, errorReason: Protocol.Network.ErrorReason) {
    await this.browser.connection.send('Fetch.failRequest', { requestId, errorReason })
  }
}

function toPageRequest({ url, method, headers, hasPostData, postDataEntries = [] }: Protocol.Network.Request) {
  const body = hasPostData ? Buffer.concat(postDataEntries.map(({ bytes = '' }) => Buffer.from(bytes, 'base64'))) : undefined
  return { url, method, headers, body }
}

/** Answers a CORS preflight request. Browsers do not accept "*" for every header, so the answer repeats the requested names. */
function answerPreflight({ method, headers }: Pick<PageRequest, 'method' | 'headers'>): PageResponse | undefined {
  const requestedMethod = headers['Access-Control-Request-Method']
  if (method !== 'OPTIONS' || !requestedMethod) return undefined
  return {
    status: 204,
    headers: {
      'access-control-allow-origin': headers.Origin,
      'access-control-allow-methods': requestedMethod,
      'access-control-allow-headers': headers['Access-Control-Request-Headers'] ?? '',
    },
  }
}

function getOwnHeaders(headers: Record<string, string>): Record<string, string> {
  const names = Object.keys(headers).map((name) => name.toLowerCase())
  // `content-length` counts the compressed bytes.
  const dropped = names.includes('content-encoding') ? [...TRANSPORT_HEADERS, 'content-length'] : TRANSPORT_HEADERS
  return Object.fromEntries(Object.entries(headers).filter(([name]) => !dropped.includes(name.toLowerCase())))
}

async function getLength({ headers, body }: PageResponse): Promise<number> {
  if (body instanceof ReadStream) return (await stat(body.path)).size
  if (body instanceof Readable) return Number(headers['content-length'] ?? Infinity)
  return (body as string | Uint8Array | undefined)?.length ?? 0
}
