import { subscribe, unsubscribe } from 'node:diagnostics_channel'
import { EventEmitter } from 'node:events'
import { Agent, ping, WebSocket } from 'undici'
import type { NetworkSettings } from '../../network/NetworkAgent.ts'
import { ProxyConnector } from '../../network/ProxyConnector.ts'

interface GroupSocketEvents {
  open: []
  message: [text: string]
  /** Round-trip time to the service for groups, in ms. */
  ping: [time: number]
  /** The connection to the service has ended. Emitted once, even if it was never established. */
  close: []
}

const PING_INTERVAL = 5000
/** Maximum size of a message from the service for groups, in bytes. It could otherwise fill the memory. */
const MAX_MESSAGE_SIZE = 1024 * 1024
/** After so long without a pong, in ms, the connection counts as lost: a pulled cable sends no closing frame. */
const MAX_SILENCE = 15_000
/** Timeout for the first answer of the service for groups, in ms. */
const ANSWER_TIMEOUT = 15_000
const PONGS = 'undici:websocket:pong'

/** A connection to the service for groups, through the user's proxy if there is one. */
export class GroupSocket extends EventEmitter<GroupSocketEvents> {
  private readonly socket: WebSocket
  private timer?: NodeJS.Timeout
  private pingedAt = 0
  private heardAt = 0
  private isClosed = false

  constructor(address: string, { proxy, proxyExceptions }: Pick<NetworkSettings, 'proxy' | 'proxyExceptions'>) {
    super()
    const connector = new ProxyConnector()
    connector.setProxy(proxy ? new URL(proxy) : undefined, proxyExceptions)
    this.socket = new WebSocket(address, {
      dispatcher: new Agent({ connect: connector.connect, headersTimeout: ANSWER_TIMEOUT, webSocket: { maxPayloadSize: MAX_MESSAGE_SIZE } }),
    })
    this.socket.addEventListener('open', () => this.begin())
    this.socket.addEventListener('message', ({ data }) => typeof data === 'string' && this.emit('message', data))
    this.socket.addEventListener('close', () => this.close())
  }

  send(text: string) {
    if (this.socket.readyState === WebSocket.OPEN) this.socket.send(text)
  }

  close() {
    if (this.isClosed) return
    this.isClosed = true
    clearInterval(this.timer)
    unsubscribe(PONGS, this.notePong)
    this.socket.close()
    this.emit('close')
  }

  private begin() {
    if (this.isClosed) return
    this.heardAt = performance.now()
    subscribe(PONGS, this.notePong)
    this.timer = setInterval(() => this.measure(), PING_INTERVAL)
    this.measure()
    this.emit('open')
  }

  private measure() {
    this.pingedAt = performance.now()
    if (this.pingedAt - this.heardAt > MAX_SILENCE) this.close()
    else ping(this.socket)
  }

  private readonly notePong = (pong: unknown) => {
    if ((pong as { websocket: WebSocket }).websocket !== this.socket) return
    this.heardAt = performance.now()
    this.emit('ping', Math.max(1, Math.round(this.heardAt - this.pingedAt)))
  }
}
