import type { IncomingHttpHeaders } from 'node:http'
import type { SilenceOption } from '../ConnectionPool.ts'
import { errors, type Dispatcher } from '../undici.ts'
import type { Range } from './DefaultRangePolicy.ts'
import type { OutputFile } from './OutputFile.ts'

/** Settings for the requests of one download. */
export interface Transfer {
  file: OutputFile
  headers?: Record<string, string>
  dispatcher: Dispatcher
  abortSignal?: AbortSignal
  /** Whether the request has no timeouts. */
  isPatient?: boolean
  /** Whether only the HTTP client's long timeouts apply, for servers that create a file when it is requested. */
  bearsSilence?: boolean
}

export interface HeaderMetadata {
  /** URL of the file after redirects. */
  url: URL
  /** Size of the file in bytes; 0 if unknown. */
  size: number
  acceptsRanges: boolean
}

/** Timeout for silence on all connections to a server, in ms. When the network changes, they die without an error. */
const SILENCE_TIMEOUT = 10_000
/**
 * Number of bytes that are written at once. Received chunks are joined to this size, since each write has a cost. With more, they
 * would no longer be in the processor's cache.
 */
const WRITE_SIZE = 64 * 1024
/** Maximum number of received bytes that wait for the disk. With more, the server has to wait. */
const MAX_WAITING_SIZE = 2 * 1024 * 1024

/**
 * Downloads a range to its position in the file. `range.start` advances with each byte received. If `range.end` is set
 * meanwhile, the download stops there. Without an end, the server may also send the whole file.
 *
 * @param onReceived called with the size of each chunk, and with 0 at the end
 * @returns the error, if there was one; never rejects
 */
export function getWithRange(
  url: URL,
  range: Range,
  transfer: Transfer,
  onHeaderMetadata: (metadata: HeaderMetadata) => void,
  onReceived: (chunkSize: number) => void,
): Promise<Error | undefined> {
  return new Promise((resolve) => {
    const { abortSignal, dispatcher, headers = {} } = transfer
    if (abortSignal?.aborted) return resolve(new errors.RequestAbortedError())

    const receiver = new BodyReceiver(url, range, transfer.file, onHeaderMetadata, onReceived, (error) => {
      abortSignal?.removeEventListener('abort', listener)
      listener.receiver = undefined
      onReceived(0)
      resolve(error)
    })
    const listener = new AbortListener(receiver)
    abortSignal?.addEventListener('abort', listener)

    const last = range.end === -1 ? '' : range.end
    const options: Dispatcher.DispatchOptions & SilenceOption = {
      origin: url.origin,
      path: url.pathname + url.search,
      method: 'GET',
      headers: range.start || last ? { ...headers, range: `bytes=${range.start}-${last}` } : headers,
      ...(transfer.isPatient ? { headersTimeout: 0, bodyTimeout: 0 } : !transfer.bearsSilence && { silenceTimeout: SILENCE_TIMEOUT }),
    }
    try {
      dispatcher.dispatch(options, receiver)
    } catch (error) {
      receiver.stop(error as Error)
    }
  })
}

/**
 * Stops a request when its signal is aborted. Node keeps removed listeners in memory for a while, so `receiver` is cleared at the
 * end.
 */
class AbortListener {
  constructor(public receiver?: BodyReceiver) {}

  handleEvent() {
    this.receiver?.stop(new errors.RequestAbortedError())
  }
}

/** Writes the body of an answer to its position in the file. */
class BodyReceiver implements Dispatcher.DispatchHandler {
  private controller?: Dispatcher.DispatchController
  private history?: URL[]
  /** Received data that is not written yet. It ends at `range.start`. */
  private waiting: Buffer[] = []
  private waitingSize = 0
  private isWriting = false
  /** Set once no more data is accepted. Contains the error, if there was one. */
  private outcome?: { error?: Error }

  constructor(
    private readonly url: URL,
    private readonly range: Range,
    private readonly file: OutputFile,
    private readonly onHeaderMetadata: (metadata: HeaderMetadata) => void,
    private readonly onReceived: (chunkSize: number) => void,
    private readonly onEnd: (error?: Error) => void,
  ) {}

  /** Accepts no more data. Without an error, the range is complete. */
  stop(error?: Error) {
    if (this.outcome) return
    this.outcome = { error }
    this.controller?.abort(error ?? new errors.RequestAbortedError())
    void this.write()
  }

  onRequestStart(controller: Dispatcher.DispatchController, context?: { history?: URL[] }) {
    this.controller = controller
    this.history = context?.history
    if (this.outcome) controller.abort(new errors.RequestAbortedError())
  }

  onResponseStart(_controller: Dispatcher.DispatchController, statusCode: number, headers: IncomingHttpHeaders) {
    if (statusCode === 203 || statusCode >= 300) {
      return this.stop(new errors.ResponseError(`The server answered with status ${statusCode}`, statusCode, { headers }))
    }
    const { range } = this
    const start = Number(/^bytes (\d+)-/.exec(headers['content-range'] ?? '')?.[1] ?? 0)
    const isWholeInstead = range.start > 0 && start === 0
    if (range.end === -1 && isWholeInstead) range.start = 0
    if (start !== range.start) return this.stop(new Error(`Range mismatch. ${range.start} !== ${start}`))
    const contentLength = Number.parseInt(headers['content-length'] ?? '') || 0
    const acceptsRanges = start > 0 || (headers['accept-ranges'] === 'bytes' && !isWholeInstead)
    this.onHeaderMetadata({ url: this.history?.at(-1) ?? this.url, size: contentLength && start + contentLength, acceptsRanges })
  }

  onResponseData(controller: Dispatcher.DispatchController, chunk: Buffer) {
    if (this.outcome) return
    const missing = this.getMissingSize()
    const wanted = chunk.length > missing ? chunk.subarray(0, missing) : chunk
    this.waiting.push(wanted)
    this.waitingSize += wanted.length
    this.range.start += wanted.length
    this.onReceived(wanted.length)
    if (this.waitingSize >= WRITE_SIZE) void this.write()
    if (wanted !== chunk) this.stop()
    else if (this.waitingSize > MAX_WAITING_SIZE) controller.pause()
  }

  onResponseEnd() {
    if (this.outcome) return
    const missing = this.getMissingSize()
    const isWhole = missing === 0 || missing === Infinity
    this.outcome = { error: isWhole ? undefined : new Error(`The answer ended ${missing} bytes too early`) }
    void this.write()
  }

  onResponseError(_controller: Dispatcher.DispatchController, error: Error) {
    this.stop(error)
  }

  private getMissingSize(): number {
    const { start, end } = this.range
    return end === -1 ? Infinity : end + 1 - start
  }

  /** Writes all received data, and then ends the request if no more data is accepted. */
  private async write() {
    if (this.isWriting) return
    this.isWriting = true
    let position = this.range.start
    try {
      // Also write after a lost connection: the download continues behind this data.
      while (this.waiting.length > 0) {
        const chunks = this.waiting
        position = this.range.start - this.waitingSize
        this.waiting = []
        this.waitingSize = 0
        await this.file.write(chunks, position)
        if (this.controller?.paused) this.controller.resume()
      }
    } catch (error) {
      this.range.start = position
      this.outcome = { error: error as Error }
      this.controller?.abort(error as Error)
    }
    this.isWriting = false
    if (this.outcome) this.onEnd(this.outcome.error)
  }
}
