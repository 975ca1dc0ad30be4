import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import type { AddressInfo } from 'node:net'
import { WebSocketServer, type WebSocket } from 'ws'
import { CHANNEL_NUMBER_LENGTH, type ChannelReport, type LinkOrder, type LinkReport } from '#shared/bridge/playerLinks'
import { AnyError } from '#shared/exceptions/AnyError'

/** Timeout for the answer of the multiplayer window, in ms. */
const TIMEOUT = 5000

/** This process's line to the browser of the multiplayer window. The connections that the browser carries end with the window. */
export class WindowBrowser {
  readonly links = new Map<number, { follow(report: LinkReport): void; lose(): void }>()
  readonly channels = new Map<number, { follow(report: ChannelReport): void; receive(bytes: Buffer): void }>()
  private lastNumber = 0

  private constructor(
    private readonly socket: WebSocket,
    onGone: () => void,
  ) {
    socket.on('message', (data: Buffer, isBinary) => {
      if (isBinary) this.channels.get(data.readInt32BE())?.receive(data.subarray(CHANNEL_NUMBER_LENGTH))
      else this.follow(JSON.parse(`${data}`))
    })
    socket.on('close', () => {
      for (const link of this.links.values()) link.lose()
      onGone()
    })
    // "close" always follows "error", and is handled there.
    socket.on('error', () => {})
  }

  /**
   * Waits until the multiplayer window has connected to this process, so that no data has to pass the main process.
   * @param call asks the window to connect to an address, which is valid once
   */
  static async meet(call: (address: string) => void, onGone: () => void): Promise<WindowBrowser> {
    const path = `/${randomUUID()}`
    const server = new WebSocketServer({ host: '127.0.0.1', port: 0, path })
    try {
      await once(server, 'listening')
      call(`ws://127.0.0.1:${(server.address() as AddressInfo).port}${path}`)
      const [socket] = await once(server, 'connection', { signal: AbortSignal.timeout(TIMEOUT) })
      return new WindowBrowser(socket, onGone)
    } catch {
      throw new AnyError(
        'PeerWindowError',
        'The multiplayer window has to carry this connection, but it does not answer. Close it, open it again, and try once more.',
      )
    } finally {
      server.close()
    }
  }

  nextNumber() {
    return ++this.lastNumber
  }

  order(order: LinkOrder) {
    this.socket.send(JSON.stringify(order))
  }

  sendBytes(channel: number, bytes: Uint8Array) {
    const number = Buffer.alloc(CHANNEL_NUMBER_LENGTH)
    number.writeInt32BE(channel)
    // One message in two fragments, so that the bytes need not be copied.
    this.socket.send(number, { binary: true, fin: false })
    this.socket.send(bytes, { binary: true, fin: true })
  }

  private follow(report: LinkReport | ChannelReport) {
    if ('link' in report) this.links.get(report.link)?.follow(report)
    else this.channels.get(report.channel)?.follow(report)
  }
}
