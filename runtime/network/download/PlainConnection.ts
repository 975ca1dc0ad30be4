import { connect as openSocket, isIP, type Socket } from 'node:net'
import { connect as openSecureSocket, createSecureContext } from 'node:tls'
import { noteHeard } from '../heardServers.ts'
import { getProxyAuthorization, toHostPattern } from '../proxyRules.ts'

/** Timeout for connecting and for silence of the server, in ms. */
const TIMEOUT = 10_000
/** Size of the pieces in which a file is written, in bytes. Larger ones would no longer be in the processor's cache then. */
const PIECE_SIZE = 16 * 1024
const MAX_HEAD_SIZE = 64 * 1024

/** Settings for secure connections. Shared by all, as reading the trusted certificate authorities takes long. */
const secureContext = createSecureContext()
/** TLS sessions by host. They make the next connection far cheaper. */
const sessions = new Map<string, Buffer>()

export interface PlainConnectionOptions {
  userAgent: string
  /** URL of an HTTP proxy; empty for none. */
  proxy: string
  proxyExceptions?: string[]
}

/**
 * A connection that requests whole files, one after another. For thousands of small files, a full HTTP client takes longer than
 * the network. Any unusual answer is an error.
 */
export class PlainConnection {
  private chunks: Buffer[] = []
  private size = 0
  private failure?: Error
  private isLastAnswer = false
  private reader?: { size: number; resolve(chunks: Buffer[]): void; reject(error: Error): void }

  private constructor(
    private readonly socket: Socket,
    private readonly headers: string,
    origin: string,
  ) {
    const fail = (error: Error) => {
      this.failure ??= error
      this.serveReader()
    }
    socket
      .on('data', (chunk) => {
        noteHeard(origin)
        this.chunks.push(chunk)
        this.size += chunk.length
        if (this.size > 2 * PIECE_SIZE) socket.pause()
        this.serveReader()
      })
      .on('error', fail)
      .on('close', () => fail(new Error('The server has closed the connection')))
      .resume()
  }

  static async open({ origin, protocol, hostname, host, port }: URL, options: PlainConnectionOptions): Promise<PlainConnection> {
    const isSecure = protocol === 'https:'
    const target = { host: hostname.replace(/[[\]]/g, ''), port: Number(port) || (isSecure ? 443 : 80) }
    const isProxied = options.proxy && !options.proxyExceptions?.some((exception) => toHostPattern(exception).test(hostname))
    let socket = isProxied
      ? await openTunnel(new URL(options.proxy), `${hostname}:${target.port}`)
      : await opened(openSocket({ ...target, autoSelectFamilyAttemptTimeout: 850 }))
    if (isSecure) {
      // From now on, the timeout of the secure socket applies.
      socket.setTimeout(0)
      const servername = isIP(target.host) ? '' : hostname
      const secured = openSecureSocket({ socket, servername, secureContext, session: sessions.get(host) })
      secured.on('session', (session) => sessions.set(host, session))
      socket = await opened(secured, 'secureConnect')
    }
    return new PlainConnection(socket, `host: ${host}\r\nuser-agent: ${options.userAgent}\r\n\r\n`, origin)
  }

  /** Whether another file can be requested. Servers close connections after some hundred answers. */
  get isOpen() {
    return !this.failure && !this.isLastAnswer
  }

  get hasFailed() {
    return !!this.failure
  }

  /**
   * Yields a file in pieces. A caller that stops early has to close the connection.
   * @param start number of bytes to skip. Servers that send no parts ignore it
   */
  async *get({ pathname, search }: URL, start = 0): AsyncGenerator<{ position: number; chunks: Buffer[] }> {
    this.socket.write(`GET ${pathname}${search} HTTP/1.1\r\n${start ? `range: bytes=${start}-\r\n` : ''}${this.headers}`)
    let head: Buffer = Buffer.alloc(0)
    let end = -1
    while (end < 0 && head.length < MAX_HEAD_SIZE) {
      head = Buffer.concat([head, ...(await this.read(1))])
      end = head.indexOf('\r\n\r\n')
    }
    const lines = head.toString('latin1', 0, end)
    this.isLastAnswer = /\r\nconnection: *close/i.test(lines)
    const isPart = start > 0 && lines.startsWith('HTTP/1.1 206 ') && lines.toLowerCase().includes(`\r\ncontent-range: bytes ${start}-`)
    let position = isPart ? start : 0
    let missing = getBodySize(lines, isPart)
    let chunks = [head.subarray(end + 4)]
    do {
      const rest = Math.min(missing, PIECE_SIZE) - getSize(chunks)
      if (rest > 0) chunks.push(...(await this.read(rest)))
      const size = getSize(chunks)
      missing -= size
      if (missing < 0) throw new Error('The answer is longer than it says')
      yield { position, chunks }
      position += size
      chunks = []
    } while (missing > 0)
  }

  /** Disables the timeout for silence, for files that come from a friend. */
  bearSilence() {
    this.socket.setTimeout(0)
  }

  close() {
    this.socket.destroy()
  }

  /** Waits for this many bytes from the server, and returns all that have arrived. */
  private read(size: number): Promise<Buffer[]> {
    return new Promise((resolve, reject) => {
      this.reader = { size, resolve, reject }
      this.serveReader()
    })
  }

  private serveReader() {
    const { reader, chunks } = this
    if (!reader) return
    if (this.size >= reader.size) {
      this.chunks = []
      this.size = 0
      this.socket.resume()
      reader.resolve(chunks)
    } else if (this.failure) {
      reader.reject(this.failure)
    } else {
      return
    }
    this.reader = undefined
  }
}

const getSize = (chunks: Buffer[]) => chunks.reduce((sum, { length }) => sum + length, 0)

/** Returns the length of the body in bytes. Throws if the answer is chunked, compressed or no success. */
function getBodySize(head: string, isPart: boolean): number {
  const size = /\r\ncontent-length: *(\d+)/i.exec(head)?.[1]
  if (!(isPart || head.startsWith('HTTP/1.1 200 ')) || !size || /\r\n(transfer|content)-encoding:/i.test(head)) {
    throw new Error(`No plain answer: ${head.split('\r\n', 1)[0]}`)
  }
  return Number(size)
}

/** Waits until a connection is open. Its timeout for silence stays set. */
function opened(socket: Socket, event = 'connect'): Promise<Socket> {
  const silence = Object.assign(new Error('The server is silent'), { code: 'UND_ERR_BODY_TIMEOUT' })
  socket.setTimeout(TIMEOUT, () => socket.destroy(silence))
  return heard(socket, event).then(() => socket)
}

/** Waits for an event of a connection. A proxy without a network just closes it, which is no error to Node. */
function heard(socket: Socket, event: string): Promise<Buffer | undefined> {
  return new Promise((resolve, reject) => {
    socket
      .once(event, resolve)
      .once('error', reject)
      .once('close', () => reject(new Error('The connection was closed before it was of use')))
  })
}

async function openTunnel(proxy: URL, target: string): Promise<Socket> {
  if (proxy.protocol !== 'http:') throw new Error('The way to the proxy is not plain')
  const socket = await opened(openSocket(Number(proxy.port) || 80, proxy.hostname))
  const headers = Object.entries({ host: target, ...getProxyAuthorization(proxy) }).map(([name, value]) => `${name}: ${value}\r\n`)
  socket.write(`CONNECT ${target} HTTP/1.1\r\n${headers.join('')}\r\n`)
  const answer = await heard(socket, 'data')
  socket.pause()
  if (/^HTTP\/1\.[01] 200 [^]*\r\n\r\n$/.test(`${answer?.toString('latin1')}`)) return socket
  socket.destroy()
  throw new Error('The proxy opened no tunnel')
}
