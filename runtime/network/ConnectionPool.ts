import { performance } from 'node:perf_hooks'
import type { PoolStatus } from '#shared/network/PoolStatus'
import { getSilence, noteHeard } from './heardServers.ts'
import { Client, errors, type Dispatcher } from './undici.ts'

/**
 * A secure connection costs far more than a small file, so only the first few are opened at once. Their number doubles if
 * requests still wait after `GROWTH_INTERVAL` ms while this thread is busy for less than the share `BUSY`: then the network is
 * the slow part.
 */
const FIRST_CONNECTIONS = 6
const GROWTH_INTERVAL = 50
const BUSY = 0.7

/** How often silent servers are looked for, in ms. */
const LOOK_INTERVAL = 1000

export interface SilenceOption {
  /**
   * Timeout for silence of the server while it owes an answer, in ms. Data on any connection ends the silence, as a slow line
   * may serve only some of them. Connecting counts, the time in the queue does not. Half as long once an answer has begun that
   * can be continued.
   */
  silenceTimeout?: number
}

/** To find out whether a server can be reached, `isProbe` sends the request at once, over a new connection. */
export interface ProbeOption {
  isProbe?: boolean
}

/** A connection, with its running request. */
interface Connection {
  readonly client: Client
  exchange?: Exchange
  /** Whether it has already answered a request, so that the server may have closed it since. */
  isReused?: boolean
  /** Whether it gets no further request, as it has failed or was opened for an `isProbe` request. */
  isSpent?: boolean
}

/** The connections to one origin, each with one request at a time. Unlike the HTTP client's own pool, the limit can change. */
export class ConnectionPool {
  private readonly connections = new Set<Connection>()
  private readonly free: Connection[] = []
  private readonly queue: QueuedRequest[] = []
  private silenceTimer?: NodeJS.Timeout
  /** Up to this number, connections are opened without a delay. */
  private worthwhile = FIRST_CONNECTIONS
  private growthTimer?: NodeJS.Timeout
  private onEmptyQueue?: () => void

  /**
   * @param getLimit returns the current limit of simultaneous requests
   * @param onDrain called whenever the last request has ended
   */
  constructor(
    private readonly origin: string,
    private readonly clientOptions: Client.Options,
    private readonly getLimit: () => number,
    private readonly onDrain: () => void,
  ) {}

  get status(): PoolStatus {
    const status = { connected: 0, free: 0, pending: this.queue.length, queued: this.queue.length, running: 0, size: 0 }
    for (const { client } of this.connections) {
      const { stats } = client
      status.pending += stats.pending
      status.running += stats.running
      if (stats.connected) status.connected++
      if (stats.connected && stats.size === 0) status.free++
    }
    status.size = status.pending + status.running
    return status
  }

  /** Whether there is neither a request nor an open connection. */
  get isUnused(): boolean {
    const { size, connected } = this.status
    return size === 0 && connected === 0
  }

  dispatch(options: Dispatcher.DispatchOptions & ProbeOption, handler: Dispatcher.DispatchHandler): void {
    if (options.isProbe) return this.send(this.open({ isSpent: true }), { options, handler })
    this.queue.push({ options, handler })
    this.serveQueue()
  }

  /** Closes the connections once all requests have been answered. */
  async close(): Promise<void> {
    if (this.queue.length > 0) await new Promise<void>((resolve) => (this.onEmptyQueue = resolve))
    await Promise.all([...this.connections].map(({ client }) => client.close()))
  }

  /** Closes the connections. Unanswered requests fail. */
  async destroy(): Promise<void> {
    const error = new errors.ClientDestroyedError()
    for (const { handler } of this.queue.splice(0)) handler.onResponseError?.(null!, error)
    await Promise.all([...this.connections].map(({ client }) => client.destroy(error)))
  }

  private serveQueue() {
    while (this.queue.length > 0 && this.connections.size - this.free.length < this.getLimit()) {
      const connection = this.free.pop() ?? (this.connections.size < this.worthwhile ? this.open() : undefined)
      if (!connection) return this.growLater()
      this.send(connection, this.queue.shift()!)
    }
    if (this.queue.length === 0) this.onEmptyQueue?.()
  }

  private growLater() {
    if (this.growthTimer) return
    const before = performance.eventLoopUtilization()
    this.growthTimer = setTimeout(() => {
      this.growthTimer = undefined
      const isBusy = performance.eventLoopUtilization(before).utilization > BUSY
      if (!isBusy) this.worthwhile *= 2
      this.serveQueue()
    }, GROWTH_INTERVAL)
  }

  private open(manner: Partial<Connection> = {}): Connection {
    const connection: Connection = { ...manner, client: new Client(this.origin, this.clientOptions) }
    const forget = () => void (connection.isReused = false)
    connection.client
      .on('connect', forget)
      .on('disconnect', forget)
      // If the certificate is for another name, undici counts the failed request as running for ever, and sends no other.
      .on('connectionError', () => (connection.isSpent = true))
    this.connections.add(connection)
    return connection
  }

  private send(connection: Connection, request: QueuedRequest) {
    const { options, handler } = request
    const exchange = new Exchange(handler, this.origin, options.silenceTimeout, (error) => {
      // The server may have closed the idle connection just before this request arrived.
      const isLost = connection.isReused && !exchange.isAnswered && isRepeatable(options) && isClosedConnection(error)
      connection.exchange = undefined
      connection.isReused = !error
      if (isLost) this.queue.unshift(request)
      else if (error) handler.onResponseError?.(exchange.controller, error)
      // The client accepts the next request only after this callback has returned.
      queueMicrotask(() => this.release(connection))
    })
    connection.exchange = exchange
    this.silenceTimer ??= setInterval(() => this.lookForSilence(), LOOK_INTERVAL).unref()
    connection.client.dispatch(options, exchange)
  }

  private lookForSilence() {
    const running = [...this.connections].filter(({ exchange }) => exchange)
    if (running.length === 0) {
      clearInterval(this.silenceTimer)
      this.silenceTimer = undefined
    }
    if (!running.some(({ exchange }) => exchange!.isSilent)) return
    // Abort all requests together: data on the first new connection would hide that the others are dead.
    for (const connection of running) {
      if (connection.exchange!.silenceTimeout === Infinity) continue
      connection.isSpent = true
      void connection.client.destroy(new errors.HeadersTimeoutError())
    }
    // Idle connections to a silent server are probably dead, too.
    for (const idle of this.free.splice(0)) this.drop(idle)
  }

  private release(connection: Connection) {
    if (connection.isSpent) this.drop(connection)
    else this.free.push(connection)
    this.serveQueue()
    if (this.free.length === this.connections.size) this.onDrain()
  }

  private drop(connection: Connection) {
    this.connections.delete(connection)
    void connection.client.destroy()
  }
}

const isRepeatable = ({ method, body }: Dispatcher.DispatchOptions) => (method === 'GET' || method === 'HEAD') && !body

const isClosedConnection = (error?: Error) => ['UND_ERR_SOCKET', 'ECONNRESET', 'EPIPE'].includes((error as NodeJS.ErrnoException)?.code ?? '')

interface QueuedRequest {
  options: Dispatcher.DispatchOptions & SilenceOption
  handler: Dispatcher.DispatchHandler
}

/** Forwards the events of a request to its handler, and reports its end. */
class Exchange implements Dispatcher.DispatchHandler {
  controller!: Dispatcher.DispatchController
  isAnswered = false
  private givesParts = false
  private readonly begin = performance.now()

  constructor(
    private readonly handler: Dispatcher.DispatchHandler,
    private readonly origin: string,
    readonly silenceTimeout = Infinity,
    private readonly onEnd: (error?: Error) => void,
  ) {}

  /** Whether the server has been silent for longer than the request allows. */
  get isSilent(): boolean {
    // A paused request waits for the disk, not for the server.
    const silence = this.controller?.paused ? 0 : Math.min(getSilence(this.origin), performance.now() - this.begin)
    return silence > this.silenceTimeout / (this.givesParts ? 2 : 1)
  }

  onRequestStart(controller: Dispatcher.DispatchController, context: unknown) {
    this.controller = controller
    this.handler.onRequestStart?.(controller, context)
  }

  onResponseStart(...response: Parameters<NonNullable<Dispatcher.DispatchHandler['onResponseStart']>>) {
    this.isAnswered = true
    this.givesParts = response[2]['accept-ranges'] === 'bytes'
    noteHeard(this.origin)
    this.handler.onResponseStart?.(...response)
  }

  onResponseData(controller: Dispatcher.DispatchController, chunk: Buffer) {
    noteHeard(this.origin)
    this.handler.onResponseData?.(controller, chunk)
  }

  onResponseEnd(...end: Parameters<NonNullable<Dispatcher.DispatchHandler['onResponseEnd']>>) {
    this.handler.onResponseEnd?.(...end)
    this.onEnd()
  }

  onResponseError(_controller: Dispatcher.DispatchController, error: Error) {
    this.onEnd(error)
  }
}
