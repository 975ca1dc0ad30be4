import { setTimeout as sleep } from 'node:timers/promises'
import { errors } from '../undici.ts'
import type { DownloadFileOptions } from './DownloadOptions.ts'
import { isHopeless, isSilence, noteFailure, takeNext } from './failingServers.ts'
import type { OutputFile } from './OutputFile.ts'
import { isLost, waitForNetwork } from './waitForNetwork.ts'

/** Delays before a URL is requested again, in ms: after its first failure in a row, the second, and so on. */
const PAUSES = [1000, 1000, 2000, 2000]
/** Limit for the delay that a server asks for, in ms. */
const MAX_PAUSE = 30_000
/** Status codes of a server that is overloaded for a moment, such as by several parts at once. */
const OVERLOADED = [429, 500, 502, 503, 504]

interface FailedRequest extends Error {
  statusCode?: number
  headers?: Record<string, string | undefined>
}

export interface FileRequest {
  url: string
  /** Number of the URL's failures since it last sent anything new. */
  failures: number
  /** The most bytes of the file that were there after a failure. Some connections always break at the same place. */
  reached: number
  /** Whether to request the whole file although a part of it is there: some servers and proxies refuse to send the rest. */
  needsWhole?: boolean
  /** Earliest time for the request, from `performance.now()`. */
  time?: number
}

/** The requests of one download. As most failures soon pass, each URL is requested again after all others. */
export class RequestQueue {
  private readonly first: FileRequest[]
  private readonly again: FileRequest[] = []
  private readonly begin = performance.now()
  /** The last error of each URL. */
  private readonly failures = new Map<string, FailedRequest>()

  constructor(private readonly options: DownloadFileOptions) {
    this.first = [options.url].flat().map((url) => ({ url, failures: 0, reached: 0 }))
  }

  get errors(): FailedRequest[] {
    return [...this.failures.values()]
  }

  /** Waits until the next request may be sent. Returns nothing if all URLs have failed for good. */
  async next(): Promise<FileRequest | undefined> {
    const request = takeNext(this.first.length > 0 ? this.first : this.again)
    const delay = (request?.time ?? 0) - performance.now()
    if (delay > 0) await sleep(delay, undefined, { signal: this.options.abortSignal }).catch(() => {})
    return request
  }

  /** Plans what follows a failure. Throws if no request can help. */
  async handleFailure(request: FileRequest, error: FailedRequest, file: OutputFile): Promise<void> {
    const { abortSignal, patientUrl } = this.options
    const { url } = request
    // The launcher has already waited for the friend.
    const isFriendGone = isLost(error) && url === patientUrl
    const isServerLost = isLost(error) && !isFriendGone
    const wasAway = isServerLost && (await waitForNetwork(this.options, this.begin))
    if (abortSignal?.aborted) throw new errors.RequestAbortedError()
    if ('syscall' in error && !isLost(error)) {
      // The disk has failed, not the server. What has arrived would keep a full disk full.
      await file.clear()
      throw error
    }
    this.options.onFailedRequest?.(error)
    const getsOn = file.source === url && file.progress > request.reached
    const reached = getsOn ? file.progress : request.reached
    if (wasAway || (isServerLost && getsOn)) return void this.first.unshift({ url, failures: 0, reached })

    const failures = getsOn ? 1 : request.failures + 1
    // No URL is given up before it was asked for the whole file.
    const mayNeedWhole = file.progress > 0 && !isLost(error) && !request.needsWhole
    const left = isFriendGone || (file.progress === 0 && isHopeless(url)) ? 0 : Math.max(countTries(error, file.progress > 0) - failures, Number(mayNeedWhole))
    this.failures.set(url, error)
    noteFailure(url, error, left <= 0)
    if (left <= 0 || this.first.some((other) => other.url === url)) return
    const needsWhole = left === 1 && mayNeedWhole
    const pause = needsWhole ? 0 : getPause(error, failures, file.progress > 0)
    this.again.push({ url, failures, reached, needsWhole, time: performance.now() + pause })
  }
}

/** Number of failures in a row after which a URL is given up, by the last error. */
function countTries(error: FailedRequest, hasContent: boolean): number {
  if (isLost(error)) return isSilence(error) ? 2 : 3
  if (!hasContent || !error.statusCode) return 2
  // Waiting for the rest costs less than beginning again, which only the last request does.
  return OVERLOADED.includes(error.statusCode) ? PAUSES.length + 2 : 3
}

/** Delay before the next request, in ms. The header of an overloaded server contains seconds or a date. */
function getPause({ headers }: FailedRequest, failures: number, hasContent: boolean): number {
  const wanted = headers?.['retry-after'] ?? ''
  const delay = Number(wanted) * 1000 || Date.parse(wanted) - Date.now()
  // A server that is away for longer is only worth the wait if a part of the file is there.
  return delay > 0 && (hasContent || delay <= MAX_PAUSE) ? Math.min(delay, MAX_PAUSE) : PAUSES[failures - 1]!
}
