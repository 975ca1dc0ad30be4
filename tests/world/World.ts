import { createHash } from 'node:crypto'
import { createServer, type IncomingHttpHeaders, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import { createServer as createSecureServer } from 'node:https'
import { mkdtemp, readFile, rm } from 'node:fs/promises'
import type { AddressInfo, Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Duplex } from 'node:stream'
import { buffer } from 'node:stream/consumers'
import type { TLSSocket } from 'node:tls'
import { type Dispatcher, ProxyAgent } from 'undici'
import { type WorldAnswer, writeAnswer } from './answer.ts'
import { createAuthority } from './certificates.ts'

export interface WorldRequest {
  method: string
  url: URL
  headers: IncomingHttpHeaders
  body: Buffer
}

/** Answers the requests to a host of the test internet that it knows. For others it returns undefined, and the host's next handler is asked. */
export type WorldHandler = (request: WorldRequest) => WorldAnswer | undefined | Promise<WorldAnswer | undefined>

/** Metadata of a file in the test internet, as services list it. */
export interface WorldFile {
  url: string
  sha1: string
  size: number
}

interface Disturbance {
  address: RegExp
  change: Partial<WorldAnswer>
  times: number
}

/** The test internet, a stand-in for all real servers. A program uses it as its HTTP proxy and has to trust its `certificate`. */
export class World {
  /** All requests that reached a host of the test internet, in order. */
  readonly requests: WorldRequest[] = []
  /** Hosts that were requested and do not exist. */
  readonly missingHosts: string[] = []

  private readonly handlers = new Map<string, WorldHandler[]>()
  private readonly files = new Map<string, Buffer>()
  private readonly disturbances: Disturbance[] = []
  private readonly sockets = new Set<Duplex>()

  private constructor(
    private readonly folder: string,
    private readonly server: Server,
    private readonly secureServer: Server,
    /** Path of the test internet's root certificate, for `NODE_EXTRA_CA_CERTS`. */
    readonly certificate: string,
    /** Sends requests of the tests' own process to the test internet. */
    readonly dispatcher: Dispatcher,
  ) {}

  static async start(): Promise<World> {
    const folder = await mkdtemp(join(tmpdir(), 'world-'))
    const authority = await createAuthority(folder)
    const server = createServer()
    const secureServer = createSecureServer({
      SNICallback: (host, done) => authority.certificateOf(host).then((context) => done(null, context), done),
    })
    await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
    const uri = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
    const agent = new ProxyAgent({ uri, requestTls: { ca: await readFile(authority.certificate) } })
    // The timeout is short only for answers that never come, as others may take long on a busy machine.
    const dispatcher: Dispatcher = agent.compose((dispatch) => (options, handler) => {
      const isSilent = world.findDisturbance(`${options.origin}${options.path}`)?.change.delay === Infinity
      return dispatch(isSilent ? { ...options, headersTimeout: 500 } : options, handler)
    })
    const world = new World(folder, server, secureServer, authority.certificate, dispatcher)
    server.on('connect', (request, socket, head) => world.openTunnel(request.url!, socket, head))
    server.on('request', (request, response) => world.answer(request, response))
    secureServer.on('request', (request, response) => world.answer(request, response))
    return world
  }

  get proxy(): string {
    return `http://127.0.0.1:${(this.server.address() as AddressInfo).port}`
  }

  /** Adds a handler for requests to a host. Those that were added later are asked first. */
  on(host: string, handler: WorldHandler): this {
    this.handlers.set(host, [handler, ...(this.handlers.get(host) ?? [])])
    return this
  }

  /** Serves a file at a URL of the test internet, which may contain the file's digest. */
  offer(address: string | ((sha1: string) => string), content: Buffer | string): WorldFile {
    const body = Buffer.from(content)
    const sha1 = createHash('sha1').update(body).digest('hex')
    const url = typeof address === 'string' ? address : address(sha1)
    const { hostname } = new URL(url)
    if (!this.handlers.has(hostname)) this.handlers.set(hostname, [])
    this.files.set(url, body)
    return { url, sha1, size: body.length }
  }

  remove(host: string): this {
    this.handlers.delete(host)
    return this
  }

  /** Changes the next answers from matching URLs, for example to delay, interrupt or fail them. */
  disturb(address: RegExp, change: Partial<WorldAnswer>, times = Infinity): this {
    this.disturbances.push({ address, change, times })
    return this
  }

  calm(): this {
    this.disturbances.length = 0
    return this
  }

  async close() {
    await this.dispatcher.destroy()
    for (const socket of this.sockets) socket.destroy()
    this.server.closeAllConnections()
    await new Promise((resolve) => this.server.close(resolve))
    await rm(this.folder, { recursive: true, force: true })
  }

  private openTunnel(target: string, socket: Duplex, head: Buffer) {
    socket.on('error', () => {})
    const [host, port] = target.split(':')
    if (!this.handlers.has(host)) {
      this.missingHosts.push(host)
      socket.end('HTTP/1.1 502 Bad Gateway\r\n\r\n')
      return
    }
    this.sockets.add(socket)
    socket.on('close', () => this.sockets.delete(socket))
    socket.write('HTTP/1.1 200 Connection established\r\n\r\n')
    socket.unshift(head)
    const server = port === '443' ? this.secureServer : this.server
    server.emit('connection', socket)
  }

  private async answer(incoming: IncomingMessage, response: ServerResponse) {
    const scheme = (incoming.socket as Socket & Partial<TLSSocket>).encrypted ? 'https' : 'http'
    const url = new URL(incoming.url!, `${scheme}://${incoming.headers.host}`)
    const body = await buffer(incoming).catch(() => undefined)
    // The client has closed the connection.
    if (!body) return
    const request = { method: incoming.method!, url, headers: incoming.headers, body }
    this.requests.push(request)
    try {
      const answer = await this.find(request)
      await writeAnswer(response, { ...answer, ...this.takeDisturbance(url.href) }, incoming.headers.range)
    } catch (error) {
      await writeAnswer(response, { status: 500, body: String(error) })
    }
  }

  private async find(request: WorldRequest): Promise<WorldAnswer> {
    for (const handler of this.handlers.get(request.url.hostname) ?? []) {
      const answer = await handler(request)
      if (answer) return answer
    }
    const file = this.files.get(request.url.href)
    if (file) return { body: file }
    return { status: 404, body: `Nothing at ${request.url.href}` }
  }

  private takeDisturbance(address: string): Partial<WorldAnswer> | undefined {
    const disturbance = this.findDisturbance(address)
    if (disturbance) disturbance.times--
    return disturbance?.change
  }

  private findDisturbance(address: string): Disturbance | undefined {
    return this.disturbances.find((candidate) => candidate.times > 0 && candidate.address.test(address))
  }
}
