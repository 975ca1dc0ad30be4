import { connect as openSocket, isIP, type Socket } from 'node:net'
import { connect as openSecureSocket, createSecureContext } from 'node:tls'
import { noteHeard } from '../heardServers.ts'
import { getProxyAuthorization, toHostPattern } from '../proxyRules.ts'

/** How long connecting and silence may take until the connection is given up. */
const TIMEOUT = 10_000
/** What arrives is written in pieces of about this size. Larger ones are no longer in the processor's cache by then. */
const PIECE_SIZE = 16 * 1024
const MAX_HEAD_SIZE = 64 * 1024

/** Otherwise each connection would read the list of trusted authorities again. */
const secureContext = createSecureContext()
/** By host. With one, the next connection costs both sides far less. */
const sessions = new Map<string, Buffer>()

export interface PlainConnectionOptions {
  userAgent: string
  /** The address of a proxy; empty for none. */
  proxy: string
  proxyExceptions?: string[]
}

/**
 * A connection that asks for whole files, one after another, and takes only the plainest of answers. For thousands of small
 * files a full HTTP client takes longer than the network. Whatever is out of the ordinary is an error.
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
      // From now on the secure socket counts the time.
      socket.setTimeout(0)
      const servername = isIP(target.host) ? '' : hostname
      const secured = openSecureSocket({ socket, servername, secureContext, session: sessions.get(host) })
      secured.on('session', (session) => sessions.set(host, session))
      socket = await opened(secured, 'secureConnect')
    }
    return new PlainConnection(socket, `host: ${host}\r\nuser-agent: ${options.userAgent}\r\n\r\n`, origin)
  }

  /** Whether it can be asked for another file. Servers end connections after some hundred answers. */
  get isOpen() {
    return !this.failure && !this.isLastAnswer
  }

  /** Whether it has broken. */
  get hasFailed() {
    return !!this.failure
  }

  /**
   * Asks for a file, and gives it in pieces. Whoever does not take all of them has to close the connection.
   * @param start how much of it is there already. Servers that give no parts send that again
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

  /** From now on, it is not given up for silence. */
  bearSilence() {
    this.socket.setTimeout(0)
  }

  close() {
    this.socket.destroy()
  }

  /** Waits for so many bytes, and takes all that are there by then. */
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

/** How long the body is. Answers that are divided, packed or no success are for others to read. */
function getBodySize(head: string, isPart: boolean): number {
  const size = /\r\ncontent-length: *(\d+)/i.exec(head)?.[1]
  if (!(isPart || head.startsWith('HTTP/1.1 200 ')) || !size || /\r\n(transfer|content)-encoding:/i.test(head)) {
    throw new Error(`No plain answer: ${head.split('\r\n', 1)[0]}`)
  }
  return Number(size)
}

/** Waits until the socket is open, and gives it up when it is silent for long. */
function opened(socket: Socket, event = 'connect'): Promise<Socket> {
  socket.setTimeout(TIMEOUT, () => socket.destroy(new Error('The server is silent')))
  return heard(socket, event).then(() => socket)
}

/** Waits for an event of a socket. A proxy that has lost its own way closes without a word, and that is no error to Node. */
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
